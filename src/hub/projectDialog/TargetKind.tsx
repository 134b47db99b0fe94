/*
 * Renders three linked selects for the type, platform and stack of one build target and keeps no
 * state of its own: each change goes out through onChange as a whole new kind object. Profiles are
 * narrowed to those that suit the project type, and the stacks come from the catalog of the
 * selected profile for that type. A change of type runs through withProjectType, which may move
 * the target to another profile, while the other two selects replace just their own value.
 */
import type { ProfileRow } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { Choice } from '../../ui';
import { stackLabel } from '../page/stacks';
import { profilesFor } from './choices';
import { PROJECT_TYPES, projectTypeLabel } from './labels';
import { type TargetKindFacts, withProjectType } from './targetKinds';

interface TargetKindProps {
  /** Element ids of the three choices. */
  ids: { type: string; profile: string; stack: string };
  kind: TargetKindFacts;
  profiles: readonly ProfileRow[];
  onChange: (kind: TargetKindFacts) => void;
}

/** Type, platform and stack of one build target. */
export function TargetKind({ ids, kind, profiles, onChange }: TargetKindProps) {
  const { project_type, target_profile, lang } = kind;
  const fitting = profilesFor(project_type, profiles);
  // False when the profile belongs to the other side or is gone from the catalog. Its bare id then
  // becomes an extra option, so the select still shows the value it holds.
  const isListed = fitting.some(({ id }) => id === target_profile);
  const groups = fitting.find(({ id }) => id === target_profile)?.stack_catalog?.groups[project_type] ?? {};
  // The current lang goes in first, so it has an option even when the catalog does not offer it;
  // the Set drops the repeat. With lang 'c' and groups { cli: ['c', 'rust'], web: ['rust'] } the
  // list is c, rust.
  const stacks = [...new Set([lang, ...Object.values(groups).flat()])];
  return (
    <>
      <Choice
        id={ids.type}
        label={say('Target Type')}
        value={project_type}
        onChange={(type) => onChange(withProjectType(kind, type, profiles))}
      >
        {PROJECT_TYPES.map((type) => (
          <option key={type} value={type}>
            {projectTypeLabel(type)}
          </option>
        ))}
      </Choice>
      <div className="field-pair">
        <Choice
          id={ids.profile}
          label={say('Target Hardware / OS')}
          value={target_profile}
          onChange={(id) => onChange({ ...kind, target_profile: id })}
        >
          {!isListed && <option value={target_profile}>{target_profile}</option>}
          {fitting.map(({ id, name }) => (
            <option key={id} value={id}>
              {name ?? id}
            </option>
          ))}
        </Choice>
        <Choice
          id={ids.stack}
          label={say('Target Stack')}
          value={lang}
          onChange={(stack) => onChange({ ...kind, lang: stack })}
        >
          {stacks.map((stack) => (
            <option key={stack} value={stack}>
              {stackLabel(stack)}
            </option>
          ))}
        </Choice>
      </div>
    </>
  );
}
