export { startPhonePage } from '../phone/phone-page';
export { startRail } from '../rail/rail-server';
export { startBackend } from './server';
