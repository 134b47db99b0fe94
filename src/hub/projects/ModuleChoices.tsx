/*
 * Draws a tick box for each module and reports a change as a complete new list of keys, since the
 * selection is held by the parent.
 */
import type { Catalog } from '../../shared/answers/projects';
import { TickBox } from '../../ui';

interface ModuleChoicesProps {
  id: string;
  modules: Catalog['modules'];
  /**
   * Keys without an entry in modules have no box, yet they stay in the list when other boxes
   * change.
   */
  chosen: readonly string[];
  /** Those that cannot be taken away here. */
  fixed?: readonly string[];
  onChange: (chosen: string[]) => void;
}

/** One tick box a feature module, with what it brings. */
export function ModuleChoices({ id, modules, chosen, fixed = [], onChange }: ModuleChoicesProps) {
  return (
    <div id={id} className="module-choices">
      {Object.entries(modules).map(([key, { title, summary }]) => (
        <TickBox
          key={key}
          value={key}
          checked={chosen.includes(key)}
          disabled={fixed.includes(key)}
          tooltip={summary}
          onChange={(isChosen) =>
            onChange(isChosen ? [...chosen, key] : chosen.filter((other) => other !== key))
          }
        >
          {title}
        </TickBox>
      ))}
    </div>
  );
}
