/** What the Autopilot types into a terminal at once. Fields whose text goes there take no more. */
export const ANSWER_MAX_CHARS = 500;

/** The entries of the report that are read and shown. */
export const AUTOPILOT_REPORT_LIMIT = 500;
