import { expect, test } from 'vitest';
import { CONTACT_CHECKS, type ContactCheck } from './contact-checks';

test.each<[ContactCheck, string[], string[]]>([
  ['abn', ['51 824 753 556', '53004085616'], ['51 824 753 565', '5182475355', 'none']],
  ['bsb', ['062-000', '062 000'], ['06200', '0620001']],
  ['account', ['1234 5678', '0012'], ['123', '12345678901', 'see invoice']],
  [
    'phone',
    ['0412 345 678', '+61 412 345 678', '(02) 9123 4567', '9123 4567', '13 12 13', '1300 123 456'],
    ['0412 345 67', '0412 345 6789', '12345'],
  ],
  ['phone', ['+44 20 7946 0000', '0412 345 678 / 02 9123 4567'], ['+44 20', 'ask Jo']],
  ['email', ['jo@reed.example', 'a.b+c@mail.reed.com.au'], ['jo', 'jo@reed', 'jo @reed.example']],
  [
    'email',
    ['jo@reed.example, ann@reed.example', ' jo@reed.example;ann@reed.example; '],
    ['jo@reed,example', 'jo@reed,com.au', 'jo@reed.example, ann', ', jo@reed.example'],
  ],
])('%s', (check, right, wrong) => {
  const { accepts } = CONTACT_CHECKS[check];
  expect(right.filter((text) => !accepts(text))).toEqual([]);
  expect(wrong.filter(accepts)).toEqual([]);
});
