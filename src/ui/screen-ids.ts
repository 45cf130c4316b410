/**
 * The ids of everything that opens over the tabs, so that a typo doesn't compile. A new screen or
 * dialog adds its id here; the tables of src/app/views.ts say what else it needs.
 */

/** Full screens, made with `screen({…})`. */
export type ScreenId =
  | 'm-addresses'
  | 'm-client'
  | 'm-doc'
  | 'm-docd'
  | 'm-emailview'
  | 'm-exp'
  | 'm-import'
  | 'm-job'
  | 'm-jobd'
  | 'm-jobdiary'
  | 'm-km'
  | 'm-pastjobs'
  | 'm-pdfprev'
  | 'm-photoscan'
  | 'm-prods'
  | 'm-receipts'
  | 'm-recpick'
  | 'm-set-account'
  | 'm-set-business'
  | 'm-set-money'
  | 'm-set-reminders'
  | 'm-set-schedule'
  | 'm-set-team'
  | 'm-settings'
  | 'm-slotpick'
  | 'm-sourceemail'
  | 'm-subbies'
  | 'm-todo'
  | 'm-todos'
  | 'm-veh'
  | 'm-visitd'
  | 'm-voice'
  | 'm-wrapup';

/** Dialogs, made with `modal({…})`. */
export type ModalId =
  | 'm-addradd'
  | 'm-addrnick'
  | 'm-autoinv'
  | 'm-calc'
  | 'm-odogap'
  | 'm-recpay'
  | 'm-tapamt'
  | 'm-tmr-edit'
  | 'm-tmr-overrun'
  | 'odo-prompt'
  | 'photo-picker-sheet'
  | 'recur-del-sheet';
