/** The approved quote that the open job form schedules; forgotten when that form closes unsaved. */
export const scheduling = { _scheduleFromDocId: null as string | null };
