import type { Backend } from '../backend';
import { findPlaces, stateName } from './australian-places';

/** Stands in for the public geocoder, which needs neither a key nor a sign-in. */
export async function answerGeocoder(
  _: Backend,
  request: Request,
  path: string,
): Promise<Response> {
  if (path !== 'search') return new Response(null, { status: 404 });
  const { searchParams } = new URL(request.url);
  const places = findPlaces(searchParams.get('q') ?? '');
  return Response.json(
    places.slice(0, Number(searchParams.get('limit') ?? 10)).map((place) => ({
      lat: String(place.lat),
      lon: String(place.lng),
      display_name: [place.street, place.suburb, stateName(place), place.postcode, 'Australia']
        .filter((part) => part !== '')
        .join(', '),
    })),
  );
}
