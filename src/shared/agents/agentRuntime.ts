/** The package that brings the `pi` agent, and with it the sign-in to a Codex subscription. */
export const AGENT_RUNTIME_PACKAGE = '@earendil-works/pi-coding-agent';
/** What it and its client library are pinned to; reported until the library has told its version itself. */
export const AGENT_RUNTIME_VERSION = '1.10.0';
