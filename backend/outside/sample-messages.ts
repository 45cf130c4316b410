/**
 * Messages to clients that are tidied without an AI service: type one into the app word for word.
 * Others stay as they are typed.
 */
const TIDIED: Record<string, string> = {
  'hi sam running 20 min late see you about 8.30':
    'Hi Sam, I’m running 20 min late. See you at about 8:30.',
  'hi priya we can replace the lock on tuesday at 8am it will be $240 inc gst':
    'Hi Priya,\n\nWe can replace the lock on Tuesday at 8am. It will be $240 including GST.',
  // Models do change facts at times: the app must notice.
  'can come monday at 9am to look at the gutter':
    'I can come on Monday at 10am to check the gutter.',
  'call me when you get this about the roof': 'I’d be happy to help with that! What should it say?',
};

/** What a model would make of the message at the end of a request; undefined for any other text. */
export function tidySample(request: object): string | undefined {
  const [, message = ''] = /MESSAGE:\\n(.*?)"/.exec(JSON.stringify(request)) ?? [];
  return TIDIED[message.toLowerCase()];
}
