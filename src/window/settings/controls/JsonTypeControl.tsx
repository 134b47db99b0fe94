/*
 * Chooses an input from a setting's schema and draws the switch, choice and number kinds itself.
 * The stored value comes in as a prop, with the schema's default standing in for a missing one,
 * and a change goes out through the editing service. These three kinds keep no copy of their own,
 * so they show a new value once the settings hand it back. A model tier's provider takes another
 * way out, through the models service.
 */
import { say } from '../../../shared/language';
import { Choice, NumberField, Switch } from '../../../ui';
import type { ControlProps } from './controlProps';
import { KeyControl } from './KeyControl';
import { ListEditor } from './ListEditor';
import { SignInControl } from './SignInControl';
import { EditorPathControl, ModelControl, TextControl } from './TextControls';

/** The control that a setting's schema calls for. */
export function JsonTypeControl(props: ControlProps) {
  // The first match wins, so the order counts: an integer with an enum becomes a choice and not a
  // number field, and a text with an enum never reaches the format checks below it.
  const { format, type, secretProvider, items } = props.schema;
  if (format === 'editor-path') return <EditorPathControl {...props} />;
  if (type === 'boolean') return <SwitchControl {...props} />;
  if (props.schema.enum?.length) return <ChoiceControl {...props} />;
  if (type === 'number' || type === 'integer') return <NumberControl {...props} />;
  if (type === 'array' && items) return <ListEditor {...props} choices={items.enum} />;
  if (format === 'codex-oauth') return <SignInControl {...props} />;
  if (format === 'secret' && secretProvider) return <KeyControl {...props} provider={secretProvider} />;
  if (format === 'model-id') return <ModelControl {...props} />;
  return <TextControl {...props} />;
}

function SwitchControl({ path, schema, value, editing }: ControlProps) {
  // Only a real true counts as on; the text "true" in the file shows as off. A stored false is
  // kept, since ?? passes over just null and undefined.
  const isOn = (value ?? schema.default) === true;
  return (
    <Switch aria-label={schema.title} checked={isOn} onChange={(on) => editing.handleUpdatePath(path, on)}>
      <code>{String(isOn)}</code>
    </Switch>
  );
}

function ChoiceControl({ path, schema, value, editing, models }: ControlProps) {
  const members = (schema.enum ?? []).map(String);
  const chosen = String(value ?? schema.default ?? members[0]);
  const choose = (text: string) => {
    // The path ['models', 'low', 'provider'] goes to changeProvider('low', text), because the
    // tier's model has to change along with it. ['models', 'low', 'thinkingLevel'] is written like
    // other settings.
    const [section, tier, name] = path;
    if (section === 'models' && tier && name === 'provider') return models.changeProvider(tier, text);
    // Options carry text, so a numeric member is turned back into a number: "2" is stored as 2.
    return editing.handleUpdatePath(path, schema.type === 'string' ? text : Number(text));
  };
  return (
    <Choice aria-label={schema.title} value={chosen} onChange={choose}>
      {/* A person may have written anything into the file. */}
      {!members.includes(chosen) && <option disabled>{chosen}</option>}
      {members.map((member) => (
        <option key={member} value={member}>
          {schema.enumLabels?.[member] ?? member}
        </option>
      ))}
    </Choice>
  );
}

/**
 * A stored value that is not a number gives way to the default, and a default that is no number to
 * 0: '12' with a default of 5 shows 5.
 */
function NumberControl({ path, schema, value, editing }: ControlProps) {
  const isWhole = schema.type === 'integer';
  return (
    <NumberField
      aria-label={schema.title}
      value={typeof value === 'number' ? value : Number(schema.default) || 0}
      min={schema.minimum}
      max={schema.maximum}
      step={schema.step ?? (isWhole ? 1 : 0.5)}
      decimals={isWhole ? 0 : 2}
      unit={schema.unit === 'lines' ? say('lines') : schema.unit}
      onChange={(next) => editing.handleUpdatePath(path, next)}
    />
  );
}
