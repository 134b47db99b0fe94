/*
 * Lets people pick a language, set up its toolchain and test it on the board, then shows what is
 * known of the toolchains. The choice belongs to the parent and comes back through onLangChange.
 * Toolchain facts are read from the shared setup atom, while test results are kept in this
 * component and filled by testOnBoard. Both actions use one run, so they share the busy flag and
 * the output line.
 */
import { useAtomValue } from 'jotai';
import { Rocket, Wrench } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Card, CardPart, Choice } from '../../../ui';
import { useHub } from '../page/HubPage';
import { COMPILED_STACKS } from '../page/stacks';
import type { LanguageTests, Toolchain } from './answers';
import { BoardButton } from './BoardButton';
import { setupAtom } from './BoardSetup';
import { LanguageTestTable } from './LanguageTestTable';
import { useWork } from './useWork';

interface ToolchainCardProps {
  lang: string;
  onLangChange: (lang: string) => void;
}

export function ToolchainCard({ lang, onLangChange }: ToolchainCardProps) {
  const hub = useHub();
  // Undefined as long as the second step has no answer, in which case a note takes the place of
  // the facts.
  const toolchains = useAtomValue(setupAtom).step2_toolchain?.languages;
  const [tests, setTests] = useState<LanguageTests>();
  const { isBusy, line, run } = useWork();
  // The pairs of COMPILED_STACKS become a lookup from id to label. An id that is not among them is
  // shown as it is, so the texts below always have a name to put in.
  const name = lang === 'all' ? t('ui.23c90488ccc3') : (Object.fromEntries(COMPILED_STACKS)[lang] ?? lang);

  // Asks the backend to test the chosen language with deploy set, and turns the answer into the ok
  // and text that run expects.
  const testOnBoard = async () => {
    const answer = await hub.backend('POST /api/setup/test-lang', { lang, deploy: true });
    // Results are stored before ok is looked at, because a failed test can still carry rows that
    // show which language went wrong. An answer without results leaves the earlier table standing.
    if (answer.results) setTests({ results: answer.results, board_model: answer.board_model });
    if (answer.ok) {
      const text = t('ui.3d81ebbc843d', { p0: name });
      return { ok: true, text };
    }
    // Two kinds of failure get different texts. If there are results, the table has the details
    // and the text needs only the name; if there are none, the answer's error is all there is to
    // tell.
    const text = answer.results
      ? t('ui.9de8fcbfa114', { p0: name })
      : t('ui.ecade881753e', { p0: answer.error });
    return { ok: false, text };
  };
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{t('ui.2a851367f205')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <Choice id="selToolchainLang" aria-label={t('ui.a4fe65264ef7')} value={lang} onChange={onLangChange}>
          <option value="all">{t('ui.23c90488ccc3')}</option>
          {COMPILED_STACKS.map(([id, label]) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Choice>
        <div className="button-row">
          <BoardButton
            id="btnSetupToolchain"
            icon={<Wrench />}
            disabled={isBusy}
            onClick={() => run(t('ui.3f810f6b89ec', { p0: name }), () => hub.setup.setUpToolchains(lang))}
          >
            {t('ui.2d13b56cc35b')}
          </BoardButton>
          <BoardButton
            id="btnTestLangDeploy"
            icon={<Rocket />}
            disabled={isBusy}
            onClick={() =>
              run(
                t('ui.581d0f8f57ae', {
                  p0: name,
                }),
                testOnBoard,
              )
            }
          >
            {t('ui.bd208d642bcf')}
          </BoardButton>
        </div>
        {line}
        <div id="toolchainBox">
          {toolchains ? (
            <dl className="hub-facts">
              <ToolchainFacts name="① Rust" toolchain={toolchains.rust} />
              <ToolchainFacts name="② Go" toolchain={toolchains.go} />
              <ToolchainFacts name="③ C / C++" toolchain={toolchains.c_cpp} />
            </dl>
          ) : (
            <span className="hub-note">{t('ui.881d23f6ba57')}</span>
          )}
        </div>
        {tests && <LanguageTestTable tests={tests} name={name} />}
      </CardPart>
    </Card>
  );
}

function ToolchainFacts({ name, toolchain }: { name: string; toolchain: Toolchain }) {
  // One entry can carry several digests, as C and C++ share a toolchain entry but have separate
  // binaries. Those that are null or undefined are skipped when drawn, so an entry with only
  // binary_sha256 shows one line.
  const digests: [string, string | null | undefined][] = [
    [t('ui.2bfb5068c779'), toolchain.binary_sha256],
    [t('ui.7a86d893bf2e'), toolchain.c_binary_sha256],
    [t('ui.cc83a4d0958a'), toolchain.cpp_binary_sha256],
  ];
  // A single target is preferred; failing that, the list is joined, so ['a', 'b'] reads "a, b".
  // Digests are cut to 16 characters for display.
  return (
    <div>
      <dt>{name}</dt>
      <dd>
        {toolchain.compiler} · {toolchain.target ?? toolchain.targets?.join(', ')}
        {digests.map(
          ([label, digest]) =>
            digest && (
              <p key={label} className="hub-note">
                {label} <code>{digest.slice(0, 16)}…</code>
              </p>
            ),
        )}
      </dd>
    </div>
  );
}
