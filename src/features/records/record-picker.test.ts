import { expect, test } from 'vitest';
import { _rpMatch, _rpNorm } from './record-picker';

test.each([
  ['inv 014', 'Fox & Sons INV-014', true],
  ['014 fox', 'Fox & Sons INV-014', true],
  ['INV014', 'Fox & Sons INV-014', false],
  ['  ', 'Fox & Sons', true],
  ['fox tran', 'Fox & Sons', false],
  ['renée', 'Renée Tran', true],
  ['456', '0400 123 456', true],
  ['0400123', '0400 123 456', false],
])('"%s" finds "%s": %s', (query, record, found) => {
  expect(_rpMatch(query, _rpNorm(record))).toBe(found);
});
