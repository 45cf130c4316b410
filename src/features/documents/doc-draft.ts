import type { Doc, Draft, LineItem, Photo } from '#core/types';
import { _screenStack } from '#ui/screens';

/** The working copy of the document editor; it writes the record only when saved. */
export const draft = {
  /** Id of the saved document being edited; null for a new one. */
  editDocId: null as string | null,
  lineItems: [] as Draft<LineItem>[],
  /** The work that the lines of a new invoice were taken from. */
  pieces: undefined as Doc['pieces'],
  _docPhotos: [] as Photo[],
  _docBundle: false,
  _docScope: '',
  _docSourceEmail: '',
  /** The customer's address as the form opened with it. */
  address: {} as Pick<Doc, 'custEmail' | 'custEmailTyped'>,
  /**
   * The saved document as it was when the form opened, every field of the form just as it was
   * shown (status and amount paid too); null for a new one. A field of `docFormFields()` that
   * differs from it was changed by the person, any other may have changed elsewhere since.
   */
  opened: null as Doc | null,
  /**
   * This one opening of the form. `madeFrom` is the id of the forwarded order that a new quote is made
   * of, `savedAs` that of the document that the form was saved as.
   */
  opening: { madeFrom: '', savedAs: '' },
};

/** Whether a form that waited for an answer is still there to take it. */
export function isStillOpen(opening: typeof draft.opening): boolean {
  return draft.opening === opening && _screenStack.includes('m-doc');
}
