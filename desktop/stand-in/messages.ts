/** The host's end of the messages that the bridge script sends. */
import { EventEmitter } from 'node:events';

type Handler = (event: object, ...values: unknown[]) => unknown;

class Messages extends EventEmitter {
  private readonly handlers = new Map<string, Handler>();

  handle(name: string, handler: Handler): void {
    this.handlers.set(name, handler);
  }

  answer(name: string, values: unknown[]): unknown {
    const handler = this.handlers.get(name);
    if (!handler) throw new Error(`The host answers no "${name}"`);
    return handler({}, ...values);
  }
}

export const ipcMain = new Messages();
