export { startBackend } from './server';
