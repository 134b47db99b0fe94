/*
 * Builds the settings properties for sign-ins and API keys. The Codex subscription is written out
 * by hand, since it uses OAuth; the others are made by key from two lists of sources. All are
 * merged into one object by provider id, so an id that occurs twice keeps its later entry.
 */
import {
  CODEX_PROVIDER,
  type KeySource,
  PROVIDER_SOURCES,
  SERVICE_KEY_SOURCES,
} from '../../agents/providers';
import { say, t } from '../../language';
import type { SettingsProperties, SettingsProperty } from './property';

/** What the user signs in with. None of it stands in the settings file. */
export const CREDENTIAL_PROPERTIES: SettingsProperties = {
  [CODEX_PROVIDER]: {
    type: 'string',
    title: say('OpenAI Codex Subscription (ChatGPT Plus / Pro OAuth)'),
    description: say(
      'Sign in via browser or device code to use your OpenAI ChatGPT subscription token and Codex models (gpt-6.1-sol, gpt-6-sol, gpt-5.6-sol, etc.). Stored and auto-refreshed in pi-agent/auth.json (mode 0o600).',
    ),
    default: '',
    format: 'codex-oauth',
    secretProvider: CODEX_PROVIDER,
    envReference: say('pi-agent/auth.json (OAuth PKCE)'),
  },
  ...keys(PROVIDER_SOURCES, (p0) =>
    say(
      // biome-ignore lint/suspicious/noTemplateCurlyInString: a dollar sign before a placeholder
      "Injected into Pi Agent's terminals and the agent runtime as ${p0}, and stored atomically in provider-keys.env (mode 0o600).",
      { p0 },
    ),
  ),
  ...keys(SERVICE_KEY_SOURCES, (p0) => t('xeb.key.desc', { p0 })),
};

/**
 * The two source lists share one shape of property and differ in their description, which is why
 * that part comes in as a function.
 */
function keys(sources: readonly KeySource[], describe: (reference: string) => string): SettingsProperties {
  return Object.fromEntries(sources.map((source) => [source.provider, key(source, describe)]));
}

function key(
  { provider, name, reference }: KeySource,
  describe: (reference: string) => string,
): SettingsProperty {
  // The source's reference appears in the description, the placeholder and envReference, so one
  // change to it reaches all three.
  return {
    type: 'string',
    title: say('{p0} API Key', { p0: name }),
    description: describe(reference),
    default: '',
    format: 'secret',
    placeholder: say('Paste {p0}…', { p0: reference }),
    secretProvider: provider,
    envReference: reference,
  };
}
