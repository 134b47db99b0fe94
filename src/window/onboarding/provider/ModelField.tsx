import type { ReactNode } from 'react';
import { say, t } from '../../../shared/language';
import { Choice, Field, TextField } from '../../../ui';
import { type ProviderForm, suggestionsOf } from './providerForm';
import type { ProviderSetup } from './providerSetup';

export interface ProviderCardProps {
  setup: ProviderSetup;
  form: ProviderForm;
}

/** The model, chosen or typed; `children` stand at the end of its line. */
export function ModelField({ setup, form, children }: ProviderCardProps & { children?: ReactNode }) {
  const suggestions = suggestionsOf(form);
  const isListed = suggestions.includes(form.model);
  const label = t('onboarding.provider.modelLabel');
  const note = (
    <span data-testid="onboarding-models-refresh-status" data-tone={form.note?.tone}>
      {form.note?.text ?? t('onboarding.provider.modelsAutoHint')}
    </span>
  );
  return (
    <Field label={label} note={note}>
      {(ties) => (
        <div className="setup-fields">
          <Choice
            data-testid="onboarding-model-select"
            aria-label={label}
            value={isListed ? form.model : ''}
            onChange={(model) => model && setup.selectModel(model)}
          >
            {!isListed && <option value="">{form.model || say('Custom')}</option>}
            {suggestions.map((model) => (
              <option key={model}>{model}</option>
            ))}
          </Choice>
          <TextField
            code
            id={ties.id}
            data-testid="onboarding-model-input"
            spellCheck={false}
            placeholder={t('onboarding.provider.modelPlaceholder')}
            value={form.model}
            onChange={(model) => setup.selectModel(model)}
          />
          {children}
        </div>
      )}
    </Field>
  );
}
