import { expect, test } from 'vitest';
import { _impParseCSV, textOfCSV } from './csv';

test.each([
  [
    'a byte-order mark and blank lines go',
    '\uFEFFName,Phone\n\n , \nAnna,1\n\n',
    [
      ['Name', 'Phone'],
      ['Anna', '1'],
    ],
  ],
  ['all line ends are one', 'a\r\nb\rc\nd', [['a'], ['b'], ['c'], ['d']]],
  [
    'quoted commas, line breaks and quotes stay',
    '"Reed, Anna","1 Lake St\r\nBayside","the ""old"" shop"',
    [['Reed, Anna', '1 Lake St\nBayside', 'the "old" shop']],
  ],
  ['short rows and empty last cells stay as they are', 'a,b,\nc', [['a', 'b', ''], ['c']]],
  ['an open quote takes the rest', 'a,"b\nc,d', [['a', 'b\nc,d']]],
  ['nothing gives nothing', '', []],
])('%s', (_what, text, rows) => {
  expect(_impParseCSV(text)).toEqual(rows);
});

test('a file in either encoding of spreadsheets is text, a picture or a PDF is not', () => {
  const utf8 = new TextEncoder().encode('\uFEFFName\nJosé O’Brien');
  expect(_impParseCSV(textOfCSV(utf8))).toEqual([['Name'], ['José O’Brien']]);
  const western = Uint8Array.from([0x4a, 0x6f, 0x73, 0xe9]);
  expect(textOfCSV(western)).toBe('José');

  const picture = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0, 0, 0, 0x0d]);
  expect(() => textOfCSV(picture)).toThrow();
  expect(() => textOfCSV(new TextEncoder().encode('%PDF-1.7\n1 0 obj'))).toThrow();
});
