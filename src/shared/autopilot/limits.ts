/** What the Autopilot types into a terminal at once. Fields whose text goes there take no more. */
export const MAX_TYPED_INSTRUCTION_CHARS = 500;
