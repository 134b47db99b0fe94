/*
 * Lets the user read the board's self-description and inject the harness, and shows what came of
 * both. The two displays have different sources: the profile is fetched on a press and lives in
 * this component's state, while the harness facts come from setupAtom, which the setup checks
 * fill. Both buttons share one useWork, so a running task disables the pair and both report on the
 * same line.
 */
import { useAtomValue } from 'jotai';
import { Download, Syringe } from 'lucide-react';
import { useState } from 'react';
import type { BoardProfile, Harness } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Card, CardPart, Tag } from '../../ui';
import { useHub } from '../page/hubPage';
import { setupAtom } from './boardSetup';
import { useWork, WorkButton } from './useWork';

/** What coding agents need to know of the board, and what the board says of itself. */
export function HarnessCard() {
  const hub = useHub();
  // Undefined until a status has been stored, which is why the box below shows the loading note
  // instead of rows marked as missing.
  const harness = useAtomValue(setupAtom).step3_skill_harness;
  const [profile, setProfile] = useState<BoardProfile>();
  const work = useWork();
  // The returned outcome becomes the text of the work line. A failed read leaves the profile state
  // alone, so facts from an earlier successful read stay visible below the error.
  const readProfile = async () => {
    const answer = await hub.backend('GET /api/setup/board-profile');
    if (!answer.ok) return { ok: false, text: say('Retrieval failed: {error}', { error: answer.error }) };
    setProfile(answer.profile);
    return { ok: true, text: profileSummary(answer.profile) };
  };
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{say('Step 3 · AI Skills and Board Self-description Injection (Skills & Onboard Profile)')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <div className="button-row">
          <WorkButton
            work={work}
            id="btnPullBoardProfile"
            icon={<Download />}
            doing={say(
              'Reading /etc/ipc-profile.json and board EEPROM (2-0050 / 3-0051) through ipc-board-info…',
            )}
            task={readProfile}
          >
            {say('Pull /etc/ipc-profile.json')}
          </WorkButton>
          <WorkButton
            work={work}
            id="btnInjectHarness"
            icon={<Syringe />}
            doing={say('Syncing project documentation (.agents/docs/) and settings…')}
            task={() => hub.setup.injectHarness()}
          >
            {say('Inject Harness')}
          </WorkButton>
        </div>
        {work.line}
        {profile?.identity && <ProfileFacts identity={profile.identity} />}
        <div id="harnessBox">
          {harness ? <HarnessFacts harness={harness} /> : <span className="hub-note">{say('Loading…')}</span>}
        </div>
      </CardPart>
    </Card>
  );
}

function profileSummary({ profile_id, identity, capabilities }: BoardProfile): string {
  // Only null and undefined turn into the dash. A headless value of false is an answer and is
  // printed as "false".
  const shown = (value: unknown) => String(value ?? '–');
  // This half ends in " | " because the carrier half is appended with nothing in between.
  const board = say('Retrieved board self-description: {p0} | SOM: {p1} (EEPROM 2-0050) | ', {
    p0: shown(profile_id),
    p1: shown(identity?.module),
  });
  const carrier = say('Carrier: {p0} (EEPROM 3-0051) | Headless: {p1} (Display: {p2})', {
    p0: shown(identity?.kit),
    p1: shown(capabilities?.headless),
    p2: shown(capabilities?.display),
  });
  return board + carrier;
}

function ProfileFacts({ identity }: { identity: Record<string, unknown> }) {
  // Nested objects, booleans and nulls are dropped, since String() would print an object as
  // "[object Object]". An identity of { a: 'x', b: 2, c: {} } therefore gives two rows.
  const facts = Object.entries(identity).filter(([, value]) => ['string', 'number'].includes(typeof value));
  return (
    <dl className="hub-facts">
      {facts.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{String(value)}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * The answer mixes one group of flags with several paths: items is taken out and the rest stays
 * together as paths.
 */
function HarnessFacts({ harness: { items, ...paths } }: { harness: Harness }) {
  // Each row carries its own word for success, while an absent file gets the same text in all
  // four. The title is also the React key, so the titles must stay distinct.
  const rows: [name: string, path: string, isThere: boolean, state: string][] = [
    [say('Antigravity Skill'), paths.skill_path, items.skill_md, say('Linked')],
    [say('Hardware control script'), paths.helper_script, items.board_tool_script, say('READY')],
    [say('Target hardware specifications'), paths.target_profile, items.target_profile_doc, say('READY')],
    [say('Project entry rules'), 'AGENTS.md', items.agents_entry_point, say('Injected')],
  ];
  return (
    <dl className="hub-facts">
      {rows.map(([name, path, isThere, state]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>
            <code>{path}</code>{' '}
            <Tag tone={isThere ? 'ok' : 'err'}>{isThere ? state : say('Missing Files')}</Tag>
          </dd>
        </div>
      ))}
    </dl>
  );
}
