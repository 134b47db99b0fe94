/*
 * Turns the loosely typed value that a page reports into a `PickedElement`, or into null when it
 * is no object. The members named here are coerced one by one, while the remaining ones travel on
 * as they came.
 */
import { isJsonObject, textList, trimmed } from '../../../shared/jsonValues';
import type { JsonValue } from '../../../shared/settings/records';
import type { PickedElement } from '../handoff/drafts';

/** A selection as a project's page has told it, with each member that the window reads in its right form. */
export function readPickedElement(told: JsonValue | undefined): PickedElement | null {
  if (!isJsonObject(told)) return null;

  // These three leave `rest` because a value of the wrong form must not slip through: the
  // conditional spreads below add nothing for a malformed `bounds` or `computed_styles`, so
  // nothing would overwrite it.
  const { bounds, computed_styles, source_line, ...rest } = told;
  const styles = textsOf(computed_styles);
  return {
    ...rest,
    component_id: trimmed(told.component_id),
    selector: trimmed(told.selector),
    tag_name: trimmed(told.tag_name),
    source_file: trimmed(told.source_file),
    source_line: typeof source_line === 'number' ? source_line : null,
    framework_component: trimmed(told.framework_component),
    component_chain: textList(told.component_chain),
    parent_layout: textsOf(told.parent_layout),
    ...(styles && { computed_styles: styles }),
    ...(isJsonObject(bounds) && {
      bounds: {
        x: whole(bounds.x),
        y: whole(bounds.y),
        width: whole(bounds.width),
        height: whole(bounds.height),
      },
    }),
  };
}

function textsOf(record: JsonValue | undefined): Record<string, string> | null {
  if (!isJsonObject(record)) return null;
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, trimmed(value)]));
}

/**
 * 12.6 becomes 13, while a missing value or the text "12" becomes 0.
 */
const whole = (value: JsonValue | undefined) => (typeof value === 'number' ? Math.round(value) : 0);
