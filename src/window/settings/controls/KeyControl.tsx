/*
 * Tells whether a provider has a key and where it comes from, and lets a person replace or clear
 * it. The tag follows the provider status atom, while typed text stays in a local draft until it
 * is saved. Saving and clearing use the same call, with an empty key meaning clear, and both mark
 * the control as busy until that call settles.
 */
import { useAtomValue } from 'jotai';
import { Check, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../../shared/language';
import { Button, Tag, TextField } from '../../../ui';
import { providerStatusAtom } from '../../state/settings';
import type { ControlProps } from './controlProps';
import { useBusy } from './useBusy';

/** Saves or clears a provider's key. A stored key is never shown. */
export function KeyControl({ schema, provider, models }: ControlProps & { provider: string }) {
  // An entry that is not present counts as no key, and so does a status that has not been loaded
  // yet.
  const saved = useAtomValue(providerStatusAtom)?.credentials.find(
    (one) => one.provider === provider && one.present,
  );
  const [draft, setDraft] = useState('');
  const [isBusy, run] = useBusy();
  const key = draft.trim();
  const save = async () => {
    // Enter in the field gets here without the button, so its disabled state is no guard. An empty
    // key has to stop here, because sending '' is how Clear removes the stored one.
    if (!key || isBusy) return;
    await run(models.handleSaveSecret(provider, key));
    // Reached once the call has settled; if it rejects, the draft stays for another try.
    setDraft('');
  };
  // Clear is offered just for a key whose source is 'env-file'; one from another source shows as
  // present without the button.
  return (
    <>
      <div className="settings-line">
        <Tag tone={saved ? 'ok' : 'idle'}>
          {saved ? say('● PRESENT ({p0})', { p0: saved.source }) : say('○ NOT SET')}
        </Tag>
        {saved?.source === 'env-file' && (
          <Button
            look="danger"
            size="small"
            icon={<Trash2 />}
            disabled={isBusy}
            tooltip={say('Remove saved key from provider-keys.env')}
            onClick={() => run(models.handleSaveSecret(provider, ''))}
          >
            {say(' Clear')}
          </Button>
        )}
      </div>
      <div className="settings-entry">
        <TextField
          type="password"
          autoComplete="off"
          spellCheck={false}
          aria-label={schema.title}
          placeholder={
            saved
              ? say('Replace {p0}…', { p0: schema.envReference ?? 'API_KEY' })
              : (schema.placeholder ?? say('Paste API key…'))
          }
          value={draft}
          onChange={setDraft}
          onKeyDown={(event) => event.key === 'Enter' && save()}
        />
        <Button
          look={key ? 'primary' : 'default'}
          icon={<Check />}
          busy={isBusy}
          disabled={!key}
          onClick={save}
        >
          {say('Save')}
        </Button>
      </div>
    </>
  );
}
