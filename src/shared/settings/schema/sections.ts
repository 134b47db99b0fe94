import { t } from '../../language';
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
  id: string;
  title: string;
  subtitle: string;
  iconName: string;
  /** The member of the settings file that the section edits. */
  jsonRootKey: string;
  schema: SettingsProperty;
}

type TextKeys = [title: string, subtitle: string, heading: string, introduction: string];

/** The settings screen, section by section. Languages and keys have editors of their own. */
export const VAV_SETTINGS_CATEGORIES: readonly SettingsSection[] = [
  section(
    'workbench',
    'layout',
    ['ui.428c5aa7a96e', 'ui.19b5ed5633a3', 'ui.2e7598abf4ed', 'ui.7cb2212f6b05'],
    WORKBENCH,
  ),
  section(
    'language',
    'globe',
    ['settings.language.title', 'settings.language.subtitle', 'language.title', 'language.instructions'],
    {},
  ),
  section(
    'terminal',
    'terminal',
    ['ui.e0926fdac700', 'ui.ea8619b6cdb5', 'ui.02b3b5432511', 'ui.efd3eb1a6a2f'],
    TERMINAL,
  ),
  section(
    'notifications',
    'bell',
    ['ui.b45326d6112c', 'ui.8a18404e1ff0', 'ui.a9436686577e', 'ui.e9267a978a53'],
    NOTIFICATIONS,
  ),
  section(
    'agent',
    'bot',
    ['ui.73c4b381f6f4', 'ui.53585882b1da', 'ui.7e3c405968c5', 'ui.8080b7978c40'],
    AGENT,
  ),
  section(
    'models',
    'layers',
    ['ui.782af71c4ceb', 'ui.94f9e795dd8b', 'ui.13b6de0f4145', 'ui.07bd29d5648f'],
    MODELS,
  ),
  section(
    'credentials',
    'key',
    ['ui.1d36f5bb193b', 'ui.3d588f58edab', 'ui.97ce9a3c0984', 'ui.bc31865c8c81'],
    CREDENTIAL_PROPERTIES,
  ),
  section(
    'hardware',
    'cpu',
    ['ui.0f38ed5f0978', 'ui.35e270a8263b', 'ui.3c18bcc9b0d0', 'ui.3709b1b510b7'],
    HARDWARE,
  ),
  section(
    'toolchains',
    'wrench',
    ['settings.crossToolchains', 'ui.fca790167677', 'ui.bf8e358794ab', 'ui.fdb0a5373e2b'],
    TOOLCHAINS,
  ),
  section(
    'experimental',
    'flask',
    ['ui.3dc9f569422d', 'ui.4077be76c5a0', 'ui.d31e0c5db725', 'ui.2c2b1295e378'],
    EXPERIMENTAL,
  ),
  section(
    'keybindings',
    'keyboard',
    ['keymap.title', 'keymap.subtitle', 'keymap.title', 'keymap.description'],
    {},
  ),
];

function section(
  id: string,
  iconName: string,
  [title, subtitle, heading, introduction]: TextKeys,
  properties: SettingsProperties,
): SettingsSection {
  return {
    id,
    title: t(title),
    subtitle: t(subtitle),
    iconName,
    jsonRootKey: id,
    schema: { type: 'object', title: t(heading), description: t(introduction), properties },
  };
}
