import {
  CODEX_PROVIDER,
  type KeySource,
  PROVIDER_SOURCES,
  SERVICE_KEY_SOURCES,
} from '../../agents/providers';
import { t } from '../../language';
import type { SettingsProperties, SettingsProperty } from './property';

/** What the user signs in with. None of it stands in the settings file. */
export const CREDENTIAL_PROPERTIES: SettingsProperties = {
  [CODEX_PROVIDER]: {
    type: 'string',
    title: t('ui.f6d93c3ca2fb'),
    description: t('ui.f591a9ec4425'),
    default: '',
    format: 'codex-oauth',
    secretProvider: CODEX_PROVIDER,
    envReference: t('ui.c0a5dad2b5db'),
  },
  ...keys(PROVIDER_SOURCES, 'ui.2bff0d5bc5ef'),
  ...keys(SERVICE_KEY_SOURCES, 'xeb.key.desc'),
};

function keys(sources: readonly KeySource[], descriptionKey: string): SettingsProperties {
  return Object.fromEntries(sources.map((source) => [source.provider, key(source, descriptionKey)]));
}

function key({ provider, name, reference }: KeySource, descriptionKey: string): SettingsProperty {
  return {
    type: 'string',
    title: t('ui.2396fa047694', { p0: name }),
    description: t(descriptionKey, { p0: reference }),
    default: '',
    format: 'secret',
    placeholder: t('ui.ad5c8091fb1c', { p0: reference }),
    secretProvider: provider,
    envReference: reference,
  };
}
