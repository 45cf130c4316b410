import { notBuilt } from '#core/not-built';

export function pickContact(
  phoneFieldId: string,
  nameFieldId: string,
  emailFieldId: string,
  addressFieldId: string,
): void {
  notBuilt('pickContact');
  void [phoneFieldId, nameFieldId, emailFieldId, addressFieldId];
}
