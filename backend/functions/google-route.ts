import { askRouteService, geocode, measureRoute } from '../outside/road-service';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** Measures the roads of a trip, or finds an address, for somebody who is signed in. */
export async function googleRoute({ backend, caller, body }: FunctionCall): Promise<Response> {
  if (!caller.sub) throw new Refusal(401, { code: 'NOT_AUTHENTICATED' });
  const { routeService } = backend.settings;
  if (routeService) return askRouteService(routeService, body);
  if (body.action === 'route') return Response.json(measureRoute(body.locations));
  if (body.action === 'geocode') return Response.json(geocode(body));
  throw new Refusal(400, { code: 'INVALID_ARGUMENT' });
}
