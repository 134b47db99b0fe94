/*
 * Reads the board's profile on request and shows which of the files meant for coding agents are in
 * place. The harness state comes from the shared setup atom, whereas the profile is kept in this
 * component and changes only through readProfile. Both buttons use the same run, so they share the
 * busy flag and the output line.
 */
import { useAtomValue } from 'jotai';
import { Download, Syringe } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Button, Card, CardPart, Tag } from '../../../ui';
import { useHub } from '../page/HubPage';
import type { BoardProfile, Harness } from './answers';
import { BoardButton } from './BoardButton';
import { setupAtom } from './BoardSetup';
import { useWork } from './useWork';

/** What coding agents need to know of the board, and what the board says of itself. */
export function HarnessCard() {
  const hub = useHub();
  const harness = useAtomValue(setupAtom).step3_skill_harness;
  // Stays undefined until a read succeeds, which keeps ProfileFacts off the page.
  const [profile, setProfile] = useState<BoardProfile>();
  const { isBusy, line, run } = useWork();
  // Tells run how it went through ok and text, so a refused answer is reported as a result and not
  // thrown.
  const readProfile = async () => {
    const answer = await hub.backend('GET /api/setup/board-profile');
    // Leaving before setProfile means that a failed read keeps the facts of an earlier successful
    // one on the page.
    if (!answer.ok) return { ok: false, text: t('ui.0c02c8be4bf9', { error: answer.error }) };
    setProfile(answer.profile);
    return { ok: true, text: t('ui.61ae96e9682e') };
  };
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{t('ui.886168bc05c7')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <div className="button-row">
          <BoardButton
            id="btnPullBoardProfile"
            icon={<Download />}
            disabled={isBusy}
            onClick={() => run(t('ui.af9e707d5954'), readProfile)}
          >
            {t('ui.5532bacd81ca')}
          </BoardButton>
          <Button
            id="btnInjectHarness"
            size="small"
            icon={<Syringe />}
            disabled={isBusy}
            onClick={() => run(t('ui.98a455058f4a'), () => hub.setup.injectHarness())}
          >
            {t('ui.8a043aaf50e5')}
          </Button>
        </div>
        {line}
        {profile?.identity && <ProfileFacts identity={profile.identity} />}
        <div id="harnessBox">
          {harness ? (
            <HarnessFacts harness={harness} />
          ) : (
            <span className="hub-note">{t('ui.881d23f6ba57')}</span>
          )}
        </div>
      </CardPart>
    </Card>
  );
}

function ProfileFacts({ identity }: { identity: Record<string, unknown> }) {
  // The values are of unknown type, so only those that read well as plain text are kept. An
  // identity of { model: 'A', cores: 2, tags: [] } gives rows for model and cores; lists, objects,
  // booleans and null are left out.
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
 * Splitting off items leaves the path fields in paths, so each row below can pair a path with its
 * presence flag.
 */
function HarnessFacts({ harness: { items, ...paths } }: { harness: Harness }) {
  // The last entry is the text for a file that is there; when the flag is false, every row shows
  // the same other text instead. The path AGENTS.md is written out here, while the other three
  // come from the answer.
  const rows: [name: string, path: string, isThere: boolean, state: string][] = [
    [t('ui.48e42e7ece40'), paths.skill_path, items.skill_md, t('ui.bfda026e6c59')],
    [t('ui.4e8ece051e0d'), paths.helper_script, items.board_tool_script, t('ui.c2e3ac47f4a3')],
    [t('ui.bae773744a34'), paths.target_profile, items.target_profile_doc, t('ui.c2e3ac47f4a3')],
    [t('ui.1073ba93cf24'), 'AGENTS.md', items.agents_entry_point, t('ui.3a4e038a17b1')],
  ];
  return (
    <dl className="hub-facts">
      {rows.map(([name, path, isThere, state]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>
            <code>{path}</code>{' '}
            <Tag tone={isThere ? 'ok' : 'err'}>{isThere ? state : t('ui.60645fbb3277')}</Tag>
          </dd>
        </div>
      ))}
    </dl>
  );
}
