import { expect, test } from 'vitest';
import { SETTINGS } from '#platform/build-settings';
import { cldUrl } from './image-delivery';

test.each([
  [
    'https://img.example/a/upload/v1/x.jpg',
    'https://img.example/a/upload/w_400,c_limit,q_auto:eco,f_auto/v1/x.jpg',
  ],
  [
    'https://img.example/a/upload/job_photos/upload/x.jpg',
    'https://img.example/a/upload/w_400,c_limit,q_auto:eco,f_auto/job_photos/upload/x.jpg',
  ],
  ['https://img.example/a/upload/a_90,w_200/upload/x.jpg', null],
  ['https://img.example/a/x.jpg', null],
  ['https://other.example/a/upload/x.jpg', null],
  ['data:image/png;base64,AAAA', null],
])('%s as a thumbnail', (url, thumbnail) => {
  SETTINGS.IMAGE_DELIVERY_HOST = 'img.example';
  expect(cldUrl(url, 'thumb')).toBe(thumbnail ?? url);
});
