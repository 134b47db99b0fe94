/*
 * Edits a list as removable items with a picker for the choices not yet in it. The items drawn
 * come from the value prop, but an edit is sent as a function that runs on the list stored when
 * its turn comes, so two quick clicks both count.
 */
import { X } from 'lucide-react';
import { say } from '../../../shared/language';
import type { JsonValue } from '../../../shared/settings/records';
import { Choice, IconButton } from '../../../ui';
import type { ControlProps } from './controlProps';

/** A list of texts out of given choices. */
export function ListEditor({
  path,
  schema,
  value,
  editing,
  choices,
}: ControlProps & { choices: readonly string[] }) {
  // Takes the first array of the stored value and the default, or an empty list. Items become
  // unique texts, as they serve as React keys: ['a', 'a', 1] gives ['a', '1']. A stored empty
  // array stays empty.
  const itemsOf = (stored: JsonValue | undefined) => [
    ...new Set(([stored, schema.default].find(Array.isArray) ?? []).map(String)),
  ];
  const items = itemsOf(value);
  const missing = choices.filter((choice) => !items.includes(choice));
  // Removing from a list that was never stored writes the rest of the default: ['a', 'b'] without
  // 'a' stores ['b'].
  const remove = (item: string) =>
    editing.change(path, (stored) => itemsOf(stored).filter((one) => one !== item));
  // The item may have been added by an earlier write in the queue, and the Set keeps it from
  // appearing twice.
  const add = (item: string) => editing.change(path, (stored) => [...new Set([...itemsOf(stored), item])]);
  return (
    <>
      <ul className="settings-line">
        {items.map((item) => (
          <li key={item} className="settings-item">
            <code>{item}</code>
            <IconButton
              size="row"
              label={say('Remove "{p0}"', { p0: item })}
              icon={<X />}
              onClick={() => remove(item)}
            />
          </li>
        ))}
      </ul>
      <Choice
        aria-label={schema.title}
        value=""
        disabled={missing.length === 0}
        onChange={(item) => item && add(item)}
      >
        <option value="">{missing.length > 0 ? say('+ Add item…') : say('All options added')}</option>
        {missing.map((choice) => (
          <option key={choice}>{choice}</option>
        ))}
      </Choice>
    </>
  );
}
