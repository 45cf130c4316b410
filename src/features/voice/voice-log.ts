/*
 * Keeps two logs in device storage: a ring of single debug lines, and one record for each finished
 * take. A debug line is stored the moment it is written, while a take is gathered in memory from
 * `_vlogStart` to `_vlogEnd` and stored only then. Most steps of a take leave a debug line too, so
 * one that never ends can still be traced in the ring. The copy and clear actions work on both
 * logs together.
 */
import { guarded } from '#core/guard';
import { parseList } from '#core/text';
import { readText, removeKey, writeText } from '#data/storage';
import { copyText } from '#ui/copy-text';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';

/**
 * What voice did, for when it goes wrong in a ute far from any console. Both logs stay on the
 * device, and nothing here may disturb the flow that it tells of.
 */

const _DBG_KEY = 'vlm_dbg_log';
const _DBG_MAX = 400;
const _VLOG_KEY = 'vlm_voice_log';
const TAKES_KEPT = 30;
const COPIED_LINES = 160;
const COPIED_TAKES = 8;

interface DebugLine {
  t: string;
  tag: string;
  m: string;
}

interface TakeLog {
  t: string;
  eng: string;
  segs: { text: string; why: string }[];
  restarts: number;
  transcript: string;
  ai: string;
  intent: string;
  checks: string[];
  tok: { heard: string; result: string }[];
  out: string;
  /**
   * Lets `_vlogSet` store a field under any name; the copied text shows only those that
   * `takeLines` picks out.
   */
  [field: string]: unknown;
}

let _dbgMem: DebugLine[] = [];
let _vlogCur: TakeLog | null = null;

/** Writes a line at once: a reload or a hang must not lose the one that explains it. */
export function _dbg(tag: string, message: unknown): void {
  guarded('debug line', () => {
    const text = String(message ?? '');
    const line = { t: now(), tag, m: text.slice(0, 400) };
    _dbgMem = [..._dbgAll(), line].slice(-_DBG_MAX);
    writeText(_DBG_KEY, JSON.stringify(_dbgMem));
    console.log(`[${tag}] ${text}`);
  });
}

function _dbgAll(): DebugLine[] {
  if (!_dbgMem.length) _dbgMem = parseList(readText(_DBG_KEY));
  return _dbgMem;
}

/** Opens the log of a take. One that is still open is dropped. */
export function _vlogStart(engine: string): void {
  _dbg('TAKE', `session start engine=${engine}`);
  _vlogCur = {
    t: now(),
    eng: engine,
    segs: [],
    restarts: 0,
    transcript: '',
    ai: '',
    intent: '',
    checks: [],
    tok: [],
    out: '',
  };
}

/**
 * Between takes this does nothing, as no log is open to hold the segment.
 */
export function _vlogSeg(text: string, why: string): void {
  _vlogCur?.segs.push({ text: text.slice(0, 300), why });
}

export function _vlogSet(key: string, value: unknown): void {
  // The debug line is written even when no take is open, and cuts the value to 200 characters; the
  // take keeps it whole.
  _dbg('TAKE', `${key}=${String(value).slice(0, 200)}`);
  if (_vlogCur) _vlogCur[key] = value;
}

/** The field of the open log as text. */
export function _vlogGet(key: string): string {
  return String(_vlogCur?.[key] ?? '');
}

export function _vlogTok(heard: string, result: string): void {
  _dbg('TOK', `heard="${heard}" -> ${result}`);
  _vlogCur?.tok.push({ heard: heard.slice(0, 120), result });
}

/** Closes the log of the take with a word for how it came out. */
export function _vlogEnd(outcome: string): void {
  _dbg('TAKE', `end out=${outcome}`);
  if (!_vlogCur) return;
  const takes = [..._vlogAll(), { ..._vlogCur, out: outcome }].slice(-TAKES_KEPT);
  // Closed before the write, so a failed write can't leave the take open. A second end adds only
  // its debug line.
  _vlogCur = null;
  guarded('take log', () => writeText(_VLOG_KEY, JSON.stringify(takes)));
}

export function isTakeLogOpen(): boolean {
  return _vlogCur !== null;
}

/**
 * Holds finished takes only: one still open is missing from the copy, though its debug lines are
 * there.
 */
function _vlogAll(): TakeLog[] {
  return parseList(readText(_VLOG_KEY));
}

export async function voiceLogCopy(): Promise<void> {
  const takes = _vlogAll();
  const lines = _dbgAll();
  if (!takes.length && !lines.length) {
    toast('Nothing recorded yet — run a voice command first');
    return;
  }
  try {
    await copyText(logText(takes, lines), 'Voice log copied — paste it to Orlesk');
  } catch {
    toast('Copy failed');
  }
}

export async function voiceLogClear(): Promise<void> {
  if (!(await ask('Clear the voice log?', { yes: 'Clear', danger: true }))) return;
  removeKey(_VLOG_KEY);
  removeKey(_DBG_KEY);
  // The memory has to go as well, or the next `_dbg` would write the old lines back to storage.
  _dbgMem = [];
  toast('Voice log cleared');
}

/**
 * The counts in the heading are of all that is stored, while the sections show just the newest 160
 * lines and 8 takes. With 30 takes stored, "session 1" is the 23rd of them.
 */
function logText(takes: readonly TakeLog[], lines: readonly DebugLine[]): string {
  const text = [
    `KESTRAVON VOICE LOG  build ${globalThis.__VLM_HTML_BUILD__}  sessions=${takes.length}  debug lines=${lines.length}`,
    '',
  ];
  if (lines.length) {
    text.push('=== DEBUG RING (newest last) ===');
    for (const { t, tag, m } of lines.slice(-COPIED_LINES)) {
      // Cuts the time of day out of the ISO text, such as 09:15:02.123, in UTC and not the phone's
      // own time.
      text.push(`  ${t.slice(11, 23)}  [${tag}] ${m}`);
    }
    text.push('');
  }
  if (takes.length) {
    text.push('=== SESSIONS ===');
    for (const [index, take] of takes.slice(-COPIED_TAKES).entries()) {
      text.push(...takeLines(take, index + 1), '');
    }
  }
  return text.join('\n');
}

/**
 * Fields that stayed empty get no line, but the outcome is shown even when there is none.
 */
function takeLines(take: TakeLog, number: number): string[] {
  const { transcript, ai, intent, segs, tok, out } = take;
  return [
    `--- session ${number}  ${take.t}  engine=${take.eng || '?'}`,
    ...(transcript ? [`  transcript: ${transcript}`] : []),
    ...(ai ? [`  ai: ${ai.slice(0, 400)}`] : []),
    ...(intent ? [`  intent: ${intent}`] : []),
    ...segs.map(({ text, why }) => `  [${why || 'seg'}] ${text}`),
    ...tok.map(({ heard, result }) => `  [tok] heard="${heard}" -> ${result}`),
    `  out: ${out || '(none)'}`,
  ];
}

function now(): string {
  return new Date().toISOString();
}
