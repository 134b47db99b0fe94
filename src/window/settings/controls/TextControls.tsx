/*
 * Text fields for settings: a plain one, one with a program picker and one with a list of models.
 * The plain field keeps typing in a draft and writes it on commit. The other two wrap it and add a
 * second way to write the same path; what is picked there shows in the field through the stored
 * value, as long as no draft covers it.
 */
import { useAtomValue } from 'jotai';
import { useId, useState } from 'react';
import { CURATED_FALLBACK_MODELS } from '../../../shared/agents/fallbackModels';
import { say, t } from '../../../shared/language';
import { Button, Choice, TextField, useWhenGone } from '../../../ui';
import { settingsAtom } from '../../state/settings';
import { providerOfTier } from '../models/modelSettings';
import type { ControlProps } from './controlProps';

interface TextControlProps extends ControlProps {
  /** What is stored of a typed text; nothing when it is of no use. */
  accept?: (text: string) => string | undefined;
  /**
   * Used when the schema brings no placeholder of its own.
   */
  placeholder?: string;
  /**
   * The id of a datalist that the caller draws.
   */
  suggestionsId?: string;
}

/** A text that is written on Enter, on leaving the field, and when the field goes away. */
export function TextControl(props: TextControlProps) {
  const { path, schema, value, editing, accept = (text) => text } = props;
  // Null means nothing is being typed, which differs from '', a field that was emptied. With 'vim'
  // stored, null shows vim and '' shows an empty field.
  const [draft, setDraft] = useState<string | null>(null);
  const shown = draft ?? (typeof value === 'string' ? value : String(schema.default ?? ''));
  // An Enter that ends an input method's composition does not get here, as it confirms characters
  // and not the setting.
  const commit = async () => {
    const text = accept(shown);
    // An accept that returns undefined stops the write, and the field then falls back to what is
    // stored.
    if (text !== undefined && text !== value) await editing.handleUpdatePath(path, text);
    // Typing can go on during the write. If 'ab' was committed and the field holds 'abc' by now,
    // the newer draft stays.
    setDraft((latest) => (latest === draft ? null : latest));
  };
  // Without a draft there is nothing to save, so a field that was left alone writes nothing when
  // it goes away.
  useWhenGone(() => draft !== null && void commit());
  return (
    <TextField
      code
      aria-label={schema.title}
      spellCheck={false}
      list={props.suggestionsId}
      placeholder={schema.placeholder ?? props.placeholder}
      value={shown}
      onChange={setDraft}
      onBlur={commit}
      onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && commit()}
    />
  );
}

export function EditorPathControl(props: ControlProps) {
  const { path, editing } = props;
  const choose = async () => {
    // The picker does not wait in the write queue. If it throws, attempt shows the error and gives
    // undefined, which is not written.
    const program = await editing.attempt(() => editing.window.core.chooseExternalEditor());
    if (program) await editing.handleUpdatePath(path, program);
  };
  return (
    <>
      <TextControl {...props} />
      <div className="settings-line">
        <Button onClick={choose}>{t('editor.choose')}</Button>
      </div>
    </>
  );
}

export function ModelControl(props: ControlProps) {
  const { path, schema, value, editing, models } = props;
  const suggestionsId = useId();
  // The provider is stored at a path other than this model's, so it is read from the whole
  // settings. A schema without a tier key counts as 'medium'.
  const provider = providerOfTier(useAtomValue(settingsAtom), schema.tierKey ?? 'medium');
  const listed = useAtomValue(models.catalogsAtom)[provider] ?? [];
  // Curated models come first and repeats are dropped, since the names are React keys: ['a', 'b']
  // and ['b', 'c'] give a, b, c.
  const candidates = [...new Set([...(CURATED_FALLBACK_MODELS[provider] ?? []), ...listed])];
  const current = typeof value === 'string' ? value : '';
  // A model outside the candidates selects the empty option, which exists just for that case and
  // names the model.
  const isCandidate = candidates.includes(current);
  const options = candidates.map((model) => <option key={model}>{model}</option>);
  return (
    <>
      {candidates.length > 0 && (
        <Choice
          aria-label={say('{p0} candidate selector', { p0: schema.title })}
          value={isCandidate ? current : ''}
          onChange={(model) => model && editing.handleUpdatePath(path, model)}
        >
          {!isCandidate && (
            <option value="">
              {say('Custom model ({model})', { model: current || say('type below…') })}
            </option>
          )}
          {options}
        </Choice>
      )}
      <TextControl
        {...props}
        accept={(text) => text.trim() || undefined}
        placeholder={say('Or type custom Model ID…')}
        suggestionsId={suggestionsId}
      />
      <datalist id={suggestionsId}>{options}</datalist>
    </>
  );
}
