/** Fills a form from one contact of the device's address book, which only phones offer to an app. */
import { messageOf } from '#core/guard';
import { listed, spaced } from '#core/text';
import { plugin } from '#platform/browser-adapter';
import type { ContactBook, PhoneContact } from '#platform/phone-plugins';
import { toast } from '#ui/message-bar';

/** The browser's own picker: each property is a list. */
interface BrowserContacts {
  select(
    properties: readonly ('name' | 'tel' | 'email')[],
    options: { multiple: false },
  ): Promise<readonly { name?: string[]; tel?: string[]; email?: string[] }[]>;
}

interface FormTexts {
  phone: string;
  name: string;
  email: string;
  address: string;
}

/**
 * The phone number replaces what is in its field, the other texts only fill empty ones. An id
 * without an element on the page is skipped.
 */
export async function pickContact(
  phoneFieldId: string,
  nameFieldId = '',
  emailFieldId = '',
  addressFieldId = '',
): Promise<void> {
  const book = plugin('Contacts');
  const { contacts } = navigator as { contacts?: BrowserContacts };
  if (!book && !contacts) {
    toast('Contacts not available — type manually');
    return;
  }
  try {
    // Only the phone's plugin is asked for permission here; the browser's picker is called
    // straight away.
    if (book && !(await mayRead(book))) {
      toast('Contacts permission needed — type manually');
      return;
    }
    // The check at the top leaves the browser's picker present whenever there is no plugin.
    const texts = book ? await fromPhone(book) : await fromBrowser(contacts!);
    // Nobody was picked, so the form stays as it is and no message appears.
    if (!texts) return;
    // A contact without a number mustn't wipe the one in the form.
    if (texts.phone) fill(phoneFieldId, texts.phone);
    fillEmpty(nameFieldId, texts.name);
    fillEmpty(emailFieldId, texts.email);
    fillEmpty(addressFieldId, texts.address);
    toast('Contact loaded ✓');
  } catch (failure) {
    toast(`Contacts error: ${messageOf(failure)}`);
  }
}

async function mayRead(book: ContactBook): Promise<boolean> {
  try {
    const isGranted = ({ contacts }: { contacts: string }) => contacts === 'granted';
    // The request is only made when the check isn't granted, so a permission already given isn't
    // asked for again.
    return isGranted(await book.checkPermissions()) || isGranted(await book.requestPermissions());
  } catch {
    // Such a one asks when somebody picks.
    return true;
  }
}

async function fromPhone(book: ContactBook): Promise<FormTexts | null> {
  const contact = await book.pick({ fields: ['name', 'phones', 'emails', 'company', 'addresses'] });
  if (!contact) return null;
  const { name = '', company, phones, emails, addresses } = contact;
  // The company goes before the person's name. '+61 (7) 5550-1400' becomes '+61755501400'.
  return {
    phone: (phones?.[0] ?? '').replace(/[\s()-]/g, ''),
    name: company || name,
    email: emails?.[0] ?? '',
    address: oneLine(addresses?.[0]),
  };
}

function oneLine(address: NonNullable<PhoneContact['addresses']>[number] = {}): string {
  const { street, city, region, postcode } = address;
  // '1 Bay St' with 'Bardon' and '4065' gives '1 Bay St, Bardon 4065'.
  return listed(street, spaced(city, region, postcode));
}

async function fromBrowser(contacts: BrowserContacts): Promise<FormTexts | null> {
  // The picker answers with a list even for a single contact; an empty one leaves contact
  // undefined.
  const [contact] = await contacts.select(['name', 'tel', 'email'], { multiple: false });
  if (!contact) return null;
  const { tel, name, email } = contact;
  return {
    phone: (tel?.[0] ?? '').replace(/\s/g, ''),
    name: name?.[0] ?? '',
    email: email?.[0] ?? '',
    address: '',
  };
}

/** What somebody has typed stays. */
function fillEmpty(fieldId: string, text: string): void {
  const field = document.getElementById(fieldId) as HTMLInputElement | null;
  // A field holding nothing but spaces counts as empty.
  if (text && field && !field.value.trim()) fill(fieldId, text);
}

function fill(fieldId: string, text: string): void {
  const field = document.getElementById(fieldId) as HTMLInputElement | null;
  if (!field) return;
  // Setting a value from code fires no input event, hence the one sent below.
  field.value = text;
  // The form goes on as if it had been typed.
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
