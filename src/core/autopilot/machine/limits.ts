// The machine counts, and so do the reviewers, who act before it hears of it: both must ask the user at the same time.

/** So many permissions of a terminal are denied in a row, so many stalls told. */
export const MAX_AUTO_DENIES = 2;
export const MAX_STALLS = 2;
/** So often a run goes on by itself while none of its agents gets any further. */
export const MAX_CONTINUES_WITHOUT_PROGRESS = 2;

/** A dialog is reviewed after this time, in which it is drawn. */
export const ATTENTION_SETTLE_MS = 400;
