/** The photos of the demo, drawn here: nothing has to be fetched for them. */

/** A driveway in front of a garage, before and after it was pressure washed. */
export function drivewayPicture(state: 'before' | 'after'): string {
  // Both states share one drawing and differ in the slab, its joints and the moss, so the two
  // photos line up exactly.
  const isClean = state === 'after';
  const [slab, line] = isClean ? ['#d9d5cb', '#b9b4a8'] : ['#8f8c7d', '#6c6a5d'];
  // Later shapes cover earlier ones, so the lawn comes before the driveway and the grain goes over
  // both. The moss fills a full-width rectangle that the clip path cuts to the driveway. Its
  // opacity is five times the noise less 2.3: nothing below 0.46 and solid from 0.66, which gives
  // patches instead of a haze.
  return address(
    800,
    600,
    `<defs>
      <filter id="grain" x="0" y="0" width="1" height="1"><feTurbulence type="fractalNoise" baseFrequency=".9" numOctaves="2"/>
        <feColorMatrix values="0 0 0 0 .2 0 0 0 0 .2 0 0 0 0 .2 0 0 0 .5 -.16"/></filter>
      <filter id="moss"><feTurbulence type="fractalNoise" baseFrequency=".011 .02" numOctaves="4" seed="7"/>
        <feColorMatrix values="0 0 0 0 .2 0 0 0 0 .23 0 0 0 0 .14 0 0 0 5 -2.3"/></filter>
      <linearGradient id="sky" y2="1" x2="0"><stop stop-color="#a9cfe8"/><stop offset="1" stop-color="#e8f2f6"/></linearGradient>
      <clipPath id="drive"><path d="M280 318h250l190 282H70z"/></clipPath>
    </defs>
    <rect width="800" height="600" fill="url(#sky)"/>
    <path d="M120 150 400 62l290 88z" fill="#56514d"/>
    <path d="M150 150h510v172H150z" fill="#ece4d4"/>
    <path d="M280 188h250v132H280z" fill="#f8f8f6" stroke="#c9c3b6" stroke-width="4"/>
    <path d="M282 221h246M282 254h246M282 287h246" stroke="#d3cec3" stroke-width="4"/>
    <path d="M178 196h66v56h-66zM570 196h58v124h-58z" fill="#5b7382" stroke="#fbfaf7" stroke-width="6"/>
    <path d="M0 312h800v288H0z" fill="#7d9a55"/>
    <g clip-path="url(#drive)">
      <path d="M0 300h800v300H0z" fill="${slab}"/>
      <path d="M0 382h800M0 474h800M405 318v282" stroke="${line}" stroke-width="5"/>
      ${isClean ? '' : '<path d="M0 300h800v300H0z" filter="url(#moss)"/>'}
    </g>
    <path d="M0 312h800v288H0z" filter="url(#grain)" opacity=".5"/>
    <path d="M150 320c18-46 62-46 74 0zM590 322c14-38 60-38 72 0z" fill="#4f7340"/>`,
  );
}

/** The docket of a hardware store. */
export function receiptPicture(day: string): string {
  // The totals further down are fixed texts and have to follow these: 219 + 64 + 45 = 328, of
  // which a eleventh, 29.82, is GST.
  const lines = [
    ['18V impact driver', '219.00'],
    ['Drill bit set', '64.00'],
    ['Work gloves x3', '45.00'],
  ] as const;
  // Amounts are anchored at their end, so they line up on the right whatever their length. Texts
  // go in unescaped: an & or < in one would break the picture.
  const row = (what: string, amount: string, y: number, bold = '') =>
    `<text x="60" y="${y}" ${bold}>${what}</text><text x="440" y="${y}" text-anchor="end" ${bold}>${amount}</text>`;
  // Rows are 38 apart: the items stand at 220, 258 and 296. A fourth would land at 334, on the
  // dashed rule at 336.
  return address(
    500,
    640,
    `<rect width="500" height="640" fill="#b8a68d"/>
    <path d="M30 24h440v592l-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12-20-12-20 12z" fill="#fdfdfa"/>
    <g font-family="monospace" font-size="21" fill="#33322f">
      <g text-anchor="middle"><text x="250" y="80" font-size="27" font-weight="bold">FOUNDRY LANE</text>
        <text x="250" y="110">HARDWARE</text><text x="250" y="150">TAX INVOICE ${day}</text></g>
      ${lines.map(([what, amount], at) => row(what, amount, 220 + at * 38)).join('')}
      <path d="M60 336h380" stroke="#33322f" stroke-width="2" stroke-dasharray="7 5"/>
      ${row('TOTAL', '$328.00', 380, 'font-weight="bold"')}
      ${row('GST INCLUDED', '29.82', 418)}
      ${row('CARD', '328.00', 456)}
      <text x="250" y="530" text-anchor="middle">THANK YOU</text>
    </g>`,
  );
}

function address(width: number, height: number, drawing: string): string {
  // An SVG that is loaded as an image needs the namespace, or the browser won't draw it.
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${drawing}</svg>`;
  // Without the encoding, the first # of a colour or of url(#…) would end the address and cut the
  // picture off there.
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}
