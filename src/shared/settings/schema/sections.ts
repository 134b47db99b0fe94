/*
 * Builds the ordered list of sections for the settings screen, each joining its texts and an icon
 * to a table of properties. The tables come from the neighbouring schema modules, and section()
 * wraps each one in an object schema and ties it to a member of the settings file. These calls run
 * once, while the module loads, so the texts stay what say and t returned at that moment.
 */
import { say, t } from '../../language';
import { CREDENTIAL_PROPERTIES } from './credentials';
import { MODELS } from './modelTierSchema';
import {
  AGENT,
  EXPERIMENTAL,
  HARDWARE,
  NOTIFICATIONS,
  TERMINAL,
  TOOLCHAINS,
  WORKBENCH,
} from './plainSections';
import type { SettingsProperties, SettingsProperty } from './property';

/** One section of the settings screen. */
export interface SettingsSection {
  /**
   * Unique in the list, and equal to jsonRootKey, because section() fills both from one argument.
   */
  id: string;
  /**
   * The short name; the longer heading is schema.title, as with "Terminal" and "Terminal & PTY
   * Emulation".
   */
  title: string;
  subtitle: string;
  /**
   * A plain string, so the compiler does not notice a misspelt icon name.
   */
  iconName: string;
  /** The member of the settings file that the section edits. */
  jsonRootKey: string;
  /**
   * Of type "object", with one property per setting; for language and keybindings the properties
   * are empty.
   */
  schema: SettingsProperty;
}

/**
 * All four are strings, so the compiler cannot tell when two are swapped. The first two end up on
 * the section itself, the last two as title and description of its schema.
 */
type Texts = [title: string, subtitle: string, heading: string, introduction: string];

/** The settings screen, section by section. Languages and keys have editors of their own. */
export const VAV_SETTINGS_CATEGORIES: readonly SettingsSection[] = [
  section(
    'workbench',
    'layout',
    [
      say('Workbench & UI'),
      say('Layout, theme & startup panels'),
      say('Workbench & Appearance'),
      say('Configure the four-zone workbench layout, the daylight palette and the default dock panels.'),
    ],
    WORKBENCH,
  ),
  section(
    'language',
    'globe',
    [
      t('settings.language.title'),
      t('settings.language.subtitle'),
      t('language.title'),
      t('language.instructions'),
    ],
    {},
  ),
  section(
    'terminal',
    'terminal',
    [
      say('Terminal'),
      say('Theme, font, cursor & scrollback buffer'),
      say('Terminal & PTY Emulation'),
      say(
        'Configure terminal rendering, theme palette, typography, cursor geometry and scrollback for all coding agent panes.',
      ),
    ],
    TERMINAL,
  ),
  section(
    'notifications',
    'bell',
    [
      say('Alerts & Audio'),
      say('Error chimes & desktop alerts'),
      say('Error Alerts & Notifications'),
      say('Control audio chimes and OS desktop notifications when a terminal or agent encounters an error.'),
    ],
    NOTIFICATIONS,
  ),
  section(
    'agent',
    'bot',
    [
      say('Coding Agents'),
      say('Default CLI agent & launch behavior'),
      say('AI Coding Agents & Runtime'),
      say('Configure default terminal coding agent selection and session startup flags.'),
    ],
    AGENT,
  ),
  section(
    'models',
    'layers',
    [
      say('Model Tiers'),
      say('High / Medium / Low profiles (pi-core)'),
      say('Model Tier Profiles (High / Medium / Low)'),
      say(
        'Bind each model tier to a provider, model ID and thinking effort level in settings.json, which the pi-core agent runtime then uses.',
      ),
    ],
    MODELS,
  ),
  section(
    'credentials',
    'key',
    [
      say('Providers & Auth'),
      say('Codex OAuth & 0o600 API keys'),
      say('LLM Provider Subscriptions & API Keys (0o600 Private Storage)'),
      say(
        'Sign in with your OpenAI Codex ChatGPT subscription (stored in pi-agent/auth.json) or configure provider API keys (stored in provider-keys.env · mode 0o600) so plaintext tokens never enter settings.json.',
      ),
    ],
    CREDENTIAL_PROPERTIES,
  ),
  section(
    'hardware',
    'cpu',
    [
      say('Target Hardware'),
      say('phyBOARD-AM64x SSH & silicon guard'),
      say('Target Board & Remote Connection'),
      say(
        'Configure target board profile, SSH endpoint, live telemetry polling interval, and anti-brick silicon guard.',
      ),
    ],
    HARDWARE,
  ),
  section(
    'toolchains',
    'wrench',
    [
      t('settings.crossToolchains'),
      say('Rust, Zig C/C++, Go & SHA-256 deploy'),
      say('Cross-Compilation & Target Deployment'),
      say(
        'Configure target triples, ABI linkage (glibc <= 2.30 / static musl per D012), and SHA-256 staging verification.',
      ),
    ],
    TOOLCHAINS,
  ),
  section(
    'experimental',
    'flask',
    [
      say('Experimental'),
      say('Opt-in features still being evaluated'),
      say('Experimental Features'),
      say(
        'Opt-in features that are off by default and may change or be removed. Read each description before enabling.',
      ),
    ],
    EXPERIMENTAL,
  ),
  section(
    'keybindings',
    'keyboard',
    [t('keymap.title'), t('keymap.subtitle'), t('keymap.title'), t('keymap.description')],
    {},
  ),
];

/**
 * Being a hoisted function declaration, it can be called by the list above while the module loads;
 * a const arrow function in this place would throw there. The id also becomes the root key: with
 * "terminal", a property named "theme" stands for terminal.theme in the settings file. Renaming an
 * id therefore makes the section edit another member.
 */
function section(
  id: string,
  iconName: string,
  [title, subtitle, heading, introduction]: Texts,
  properties: SettingsProperties,
): SettingsSection {
  // The property table is passed on as it is, not copied, so the section shares it with the module
  // that exports it.
  return {
    id,
    title,
    subtitle,
    iconName,
    jsonRootKey: id,
    schema: { type: 'object', title: heading, description: introduction, properties },
  };
}
