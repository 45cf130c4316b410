import { expect, test } from 'vitest';
import { _suburbFromAddress } from './address-suburb';

test.each([
  ['4 Hill St, Oakdale QLD 4000', 'Oakdale'],
  ['4 hill street oakdale', 'Oakdale'],
  ['4 Hill St, OAKDALE', 'Oakdale'],
  ["9 King St, O'CONNOR", "O'connor"],
  ['4 Hill St Oakdale qld.', 'Oakdale'],
  ['4 St Kilda Rd St Kilda', 'Kilda'],
  ['12 Long Rd, Mount  Gravatt East', 'Mount Gravatt East'],
  // What follows the comma isn't always a suburb,
  ['Unit 2, 4 Hill St', ''],
  ['4 Hill St, Oakdale 4000 QLD', ''],
  ['4 Hill St, behind the old mill', ''],
  // and what stands alone may be anything.
  ['4 Hill St', ''],
  ['Oakdale', ''],
  ['', ''],
  [undefined, ''],
])('the suburb of “%s” is “%s”', (address, suburb) => {
  expect(_suburbFromAddress(address)).toBe(suburb);
});
