/*
 * Runs _docLicences on five licences put into the shared BIZ: a listed authority, one with an
 * empty number, “other” with and without a name, and an authority the table lacks.
 */
import { expect, test } from 'vitest';
import { BIZ } from '#data/business';
import { _docLicences } from './licences';

test('documents name each licence that has a number', () => {
  BIZ.licences = [
    { authority: 'VBA', label: '', number: '1' },
    { authority: 'QBCC', number: '' },
    { authority: 'other', label: 'Master Tilers', number: '2' },
    { authority: 'other', label: '', number: '3' },
    { authority: 'Port Authority', number: '4' },
  ];
  expect(_docLicences().map(({ label, number }) => `${label}: ${number}`)).toEqual([
    'VBA Registration: 1',
    'Master Tilers: 2',
    'Licence: 3',
    'Port Authority: 4',
  ]);
});
