/** A small calculator over the document editor, for the price of one line. */
import { dollars } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { toast } from '#ui/message-bar';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { draft } from './doc-draft';
import { renderLI } from './doc-lines';

/** The line whose price the result becomes. */
let _calcTarget: number | null = null;
/** As typed: digits, points and the operators + - * / */
let _calcExpr = '';

interface Key {
  face: string;
  name?: string;
  press: () => void;
}

/** In rows of four; the 0 takes two places. */
function keypad(): Key[] {
  return [
    { face: 'C', name: 'Clear', press: calcClear },
    { face: '⌫', name: 'Delete', press: calcBack },
    typing('÷', '/'),
    typing('×', '*'),
    ...['7', '8', '9'].map((digit) => typing(digit)),
    typing('−', '-'),
    ...['4', '5', '6', '+', '1', '2', '3'].map((character) => typing(character)),
    { face: '%', press: calcPercent },
    typing('0'),
    typing('.'),
    { face: '=', press: calcEval },
  ];
}

function typing(face: string, character = face): Key {
  return { face, press: () => calcPress(character) };
}

export function calculatorScreen(): TemplateResult {
  return html`<div @keydown=${onKey}>
    ${modal({
      id: 'm-calc',
      title: 'CALCULATOR',
      z: 400,
      body: html`
        <div class="calc-display" role="status">
          <output id="calc-expression"></output>
          <span id="calc-preview" class="soft"></span>
        </div>
        <div class="calc-keys">
          ${keypad().map(
            ({ face, name, press }) =>
              html`<button type="button" class="btn" aria-label=${name ?? nothing} @click=${press}>
                ${face}
              </button>`,
          )}
        </div>
      `,
      footer: html`<button type="button" class="btn gold" @click=${calcUse}>
        Use this amount
      </button>`,
    })}
  </div>`;
}

export function openCalc(lineIndex?: number): void {
  _calcTarget = lineIndex ?? null;
  const price = toNumber(draft.lineItems[lineIndex ?? -1]?.price);
  write(price ? String(price) : '');
  openM('m-calc');
}

function closeCalc(): void {
  closeM('m-calc');
}

function write(expression: string): void {
  _calcExpr = expression;
  updateCalcDisplay();
}

function updateCalcDisplay(): void {
  const value = safeCalc(_calcExpr);
  paint('calc-expression', _calcExpr || '0');
  paint('calc-preview', value === null || String(value) === _calcExpr ? '' : `= ${value}`);
}

export function calcPress(character: string): void {
  if (!isOperator(character)) write(_calcExpr + character);
  // An operator needs a number before it, but for the minus of a discount, and takes the place of another.
  else if (character === '-' || /\d/.test(_calcExpr))
    write(_calcExpr.replace(/[-+*/]$/, '') + character);
}

function isOperator(character: string): boolean {
  return '+-*/'.includes(character);
}

export function calcClear(): void {
  write('');
}

export function calcBack(): void {
  write(_calcExpr.slice(0, -1));
}

/** Writes a percentage as plain arithmetic: 200-10 becomes 200-20, 200*15 becomes 200*0.15. */
export function calcPercent(): void {
  const [, before = '', operator, typed] = /^(.+)([-+*/])([\d.]+)$/.exec(_calcExpr) ?? [];
  if (!operator) {
    const number = parseFloat(_calcExpr);
    if (!Number.isNaN(number)) write(hundredth(number));
    return;
  }
  const percent = Number(typed);
  if ('*/'.includes(operator)) {
    if (!Number.isNaN(percent)) write(before + operator + hundredth(percent));
    return;
  }
  // A markup or discount is a part of what stands before it.
  const share = (safeCalc(before) ?? NaN) * percent;
  if (Number.isNaN(share)) return;
  // A part of a discount brings its own sign.
  const sum = before + operator + toCents(share / 100);
  write(sum.replace('--', '+').replace('+-', '-'));
}

/** 1.1 as 0.011, where plain division shows 0.011000000000000001. */
function hundredth(number: number): string {
  return String(Number((number / 100).toPrecision(12)));
}

export function calcEval(): void {
  const value = safeCalc(_calcExpr);
  if (value === null) toast('Check the sum');
  else write(String(value));
}

export function calcUse(): void {
  const value = safeCalc(_calcExpr);
  if (value === null) {
    toast('Check the sum');
    return;
  }
  const line = draft.lineItems[_calcTarget ?? -1];
  if (line) {
    line.price = value;
    renderLI();
  }
  closeCalc();
  toast(`Added ${dollars(value)}`);
}

/** The keys of a keyboard do what those on the screen do. */
function onKey(event: KeyboardEvent): void {
  const onButton = (event.target as HTMLElement).closest('button:not(.calc-keys > *)');
  if (event.ctrlKey || event.metaKey || event.altKey) return;
  if (event.key === 'Backspace') calcBack();
  else if (event.key === '%') calcPercent();
  else if (event.key === '=' || (event.key === 'Enter' && !onButton)) calcEval();
  else if (/^[\d.+*/-]$/.test(event.key)) calcPress(event.key);
  else return;
  event.preventDefault();
}

/** The value of a sum in dollars and cents; null when it can't be worked out. Nothing runs as code. */
export function safeCalc(expression: string): number | null {
  if (/[^\d+\-*/. ]/.test(expression)) return null;
  // What begins below zero is a discount that has been worked out before.
  const tokens = expression.replace(/^-/, '0-').match(/\d+\.?\d*|\.\d+|[-+*/]/g) ?? [];
  // Numbers stand at the even places, operators between them.
  const isSum = tokens.every((token, place) => isOperator(token) === (place % 2 === 1));
  if (!isSum || tokens.length % 2 === 0) return null;

  let sum = 0;
  let term = Number(tokens[0]);
  for (let place = 1; place < tokens.length; place += 2) {
    const number = Number(tokens[place + 1]);
    const operator = tokens[place];
    if (operator === '*') term *= number;
    else if (operator === '/') term /= number;
    else {
      sum += term;
      term = operator === '+' ? number : -number;
    }
  }
  const value = toCents(sum + term);
  return Number.isFinite(value) ? value : null;
}
