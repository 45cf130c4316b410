import { toast } from '#ui/message-bar';

/** Fills form fields from the device's contacts, which only phones offer to an app. */
export function pickContact(
  phoneFieldId: string,
  nameFieldId: string,
  emailFieldId: string,
  addressFieldId?: string,
): void {
  void [phoneFieldId, nameFieldId, emailFieldId, addressFieldId];
  toast('Contacts not available — type manually');
}
