import { notBuilt } from '#core/not-built';

export function _voiceCreateTodo(): void {
  notBuilt('_voiceCreateTodo');
}
