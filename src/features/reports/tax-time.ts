/** The menu of the Income tab: each entry makes its report at once, for the year on show. */
import { toast } from '#ui/message-bar';
import { control, html, type TemplateResult } from '#ui/paint';
import { exportAccounting } from './accounting-export';
import { downloadFinancialReport } from './financial-report';
import { downloadSubbiesReport } from './subcontractor-report';
import { downloadTravelLogbook } from './travel-logbook';

const MENU = 'taxtime-dd';

/**
 * The keys must equal the option values in taxTimeMenu; an option without an entry here would do
 * nothing when picked.
 */
const OUTPUTS = new Map<string, () => Promise<void>>([
  ['report', downloadFinancialReport],
  ['km', () => downloadTravelLogbook()],
  ['subbies', downloadSubbiesReport],
  ['xero', () => exportAccounting('xero')],
  ['myob', () => exportAccounting('myob')],
]);

export function taxTimeMenu(): TemplateResult {
  return html`<select id=${MENU} aria-label="Tax time" @change=${taxTimePick}>
    <option value="">TAX TIME ▾</option>
    <option value="report">Financial Report</option>
    <option value="km">Travel Logbook</option>
    <option value="subbies">Subcontractor Payments</option>
    <optgroup label="Accounting export">
      <option value="xero">Export to Xero (CSV)</option>
      <option value="myob">Export to MYOB (CSV)</option>
    </optgroup>
  </select>`;
}

async function taxTimePick(): Promise<void> {
  const menu = control(MENU);
  const make = OUTPUTS.get(menu.value);
  // Read first, then reset before the report is made. A select reports a change only when another
  // option is picked, so without the reset the same report couldn't be asked for twice in a row.
  // Setting the value from code fires no change event.
  menu.value = '';
  try {
    // The heading option has an empty value and no entry, so nothing runs for it. The await keeps
    // a rejected promise inside this try, where it becomes a message.
    await make?.();
  } catch (failure) {
    console.warn('[REPORT]', failure);
    toast('That didn’t work — try again');
  }
}
