/** Past jobs still to be marked done, shown one after another; closing a job detail takes the next. */
export const unfinished = { _unfinishedQueue: [] as string[] };
