import { Refusal } from '../refusal';
import { checkColumn, quoted, type Table } from './catalogue';
import { type Condition, readFilters } from './filters';

const OPERATORS = new Map([
  ['eq', '='],
  ['neq', '<>'],
  ['gt', '>'],
  ['gte', '>='],
  ['lt', '<'],
  ['lte', '<='],
]);

/** The `where` of a table's address; its values go to the end of `values` as parameters. */
export function whereClause(table: Table, parameters: URLSearchParams, values: unknown[]): string {
  const conditions = readFilters(parameters).map((filter) => conditionSql(table, filter, values));
  return conditions.length > 0 ? ` where ${conditions.join(' and ')}` : '';
}

function conditionSql(table: Table, condition: Condition, values: unknown[]): string {
  const parameter = (value: string) => `$${values.push(value)}`;
  if ('all' in condition || 'any' in condition) {
    const [parts, word] = 'all' in condition ? [condition.all, 'and'] : [condition.any, 'or'];
    const after = word === 'or' ? readAfter(parts) : null;
    if (after) {
      const columns = after.map(({ column }) => quoted(checkColumn(table)(column)));
      return `(${columns.join(', ')}) > (${after.map(({ value }) => parameter(value)).join(', ')})`;
    }
    return `(${parts.map((part) => conditionSql(table, part, values)).join(` ${word} `)})`;
  }
  const column = quoted(checkColumn(table)(condition.column));
  if (condition.operator === 'in') {
    return condition.values.length > 0
      ? `${column} in (${condition.values.map(parameter).join(', ')})`
      : 'false';
  }
  const operator = OPERATORS.get(condition.operator);
  if (!operator) {
    throw new Refusal(400, {
      code: 'PGRST100',
      message: `unknown operator ${condition.operator}`,
    });
  }
  return `${column} ${operator} ${parameter(condition.values[0]!)}`;
}

/**
 * Recognises "after this row", the filter of every later page: `a > x or (a = x and b > y)`.
 * Written as `(a, b) > (x, y)` it starts reading at that row of the index; as it comes, each page
 * would read all earlier ones again.
 */
function readAfter(parts: Condition[]): { column: string; value: string }[] | null {
  const [first, second] = parts;
  if (parts.length !== 2 || !first || !second || !('all' in second)) return null;
  const [same, next] = second.all;
  if (second.all.length !== 2 || !same || !next) return null;
  if (!('column' in first) || !('column' in same) || !('column' in next)) return null;
  const isAfter =
    first.operator === 'gt' &&
    same.operator === 'eq' &&
    next.operator === 'gt' &&
    first.column === same.column &&
    first.values[0] === same.values[0];
  return isAfter
    ? [first, next].map(({ column, values }) => ({ column, value: values[0]! }))
    : null;
}
