/** The question before a document goes out on which its customer would see no photo. */
import { docTotal, dollars } from '#core/money';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { railJobForDoc } from '#features/rail/manager-reports';
import { railCreds } from '#features/rail/rail-connections';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { recipientOf } from './doc-recipient';

/**
 * Goes on at once when the customer gets to see a photo, else only if the owner says so. Who waits for what
 * it returns waits for all that follows.
 */
export function checkPhotosWarning(doc: Doc, goOn: (doc: Doc) => unknown): unknown {
  const job = find('jobs', doc.jobId);
  const hasPhotos = doc.photos?.length || job?.photos?.length;
  return hasPhotos ? goOn(doc) : askForPhotos(doc, goOn);
}

/** A pull may change or delete the record while the question is open. */
async function askForPhotos(doc: Doc, goOn: (doc: Doc) => unknown): Promise<void> {
  const isSaved = !!find('docs', doc.id);
  const to = railJobForDoc(doc) ? railCreds()?.name || 'your PM' : recipientOf(doc);
  const question = [
    `No photos attached to this ${doc.type === 'invoice' ? 'invoice' : 'quote'}.`,
    'Photos help show the customer what work was done.',
    `It’s for ${dollars(docTotal(doc))}${to && ` and goes to ${to}`}.`,
    'Send anyway?',
  ];
  if (!(await ask(question.join('\n\n'), { yes: 'Send' }))) return;
  const current = isSaved ? find('docs', doc.id) : doc;
  if (current) await goOn(current);
  else toast('Document not found');
}
