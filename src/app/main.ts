import { html, paint } from '#ui/paint';

paint('app', html`<h1>Kestravon</h1>`);
