/*
 * Offers two actions for the chosen language: preparing the toolchains on this machine, and
 * building, deploying and testing on the board. The first stores its answer in setupAtom, from
 * which the facts are drawn; the second keeps its results in this component and passes them to
 * LanguageTestTable. Both go through one useWork, so they cannot overlap from this card.
 */
import { useAtomValue } from 'jotai';
import { Rocket, Wrench } from 'lucide-react';
import { useState } from 'react';
import type { LanguageTests, Toolchain } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Card, CardPart, Choice, Tag } from '../../ui';
import { useHub } from '../page/hubPage';
import { COMPILED_STACKS } from '../page/stacks';
import { setupAtom } from './boardSetup';
import { LanguageTestTable } from './LanguageTestTable';
import { useWork, WorkButton } from './useWork';

/**
 * The choice is controlled from outside: the parent owns lang and must pass the new value back
 * after onLangChange, or the select does not move.
 */
interface ToolchainCardProps {
  lang: string;
  onLangChange: (lang: string) => void;
}

export function ToolchainCard({ lang, onLangChange }: ToolchainCardProps) {
  const hub = useHub();
  const toolchains = useAtomValue(setupAtom).step2_toolchain?.languages;
  // The name is stored with the results so that the table heading still tells which language was
  // tested after the select has been changed.
  const [tests, setTests] = useState<LanguageTests & { name: string }>();
  const work = useWork();
  // 'all' is handled apart from the lookup in the id and label pairs. An id without a pair is
  // shown as it is.
  const name =
    lang === 'all'
      ? say('All Languages (Rust + Go + C + C++)')
      : (Object.fromEntries(COMPILED_STACKS)[lang] ?? lang);

  // Works with the lang and name of the render in which the button was pressed, so changing the
  // select during a run affects neither the request nor the heading of its results.
  const testOnBoard = async () => {
    const answer = await hub.backend('POST /api/setup/test-lang', { lang, deploy: true });
    // Done before looking at ok, because a run with failures can still bring results worth
    // showing. An answer without results leaves the previous table in place.
    if (answer.results) setTests({ results: answer.results, board_model: answer.board_model, name });
    if (answer.ok) {
      const text = say(
        'Completed {p0} cross-compilation, deployment, and hardware tests (SHA-256 and LED readback passed).',
        { p0: name },
      );
      return { ok: true, text };
    }
    // Results tell the two failures apart: with them, the tests ran and the table has the details;
    // without them, the request itself failed and its error is all there is to show.
    const text = answer.results
      ? say('⚠ Ran {p0} tests. Review the results below.', { p0: name })
      : say('Test request failed: {p0}', { p0: answer.error });
    return { ok: false, text };
  };
  return (
    <Card>
      <CardPart className="setup-heading">
        <h2>{say('Step 2 · Local Cross-compilation (Rust / Go / C / C++)')}</h2>
      </CardPart>
      <CardPart className="ui-form">
        <Choice id="selToolchainLang" aria-label={say('Language')} value={lang} onChange={onLangChange}>
          <option value="all">{say('All Languages (Rust + Go + C + C++)')}</option>
          {COMPILED_STACKS.map(([id, label]) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Choice>
        <div className="button-row">
          <WorkButton
            work={work}
            id="btnSetupToolchain"
            icon={<Wrench />}
            doing={say(
              'Installing / verifying {p0} cross-compilation toolchains and generating ARM64 static test binaries…',
              { p0: name },
            )}
            task={() => hub.setup.setUpToolchains(lang)}
          >
            {say('Verify / Install Toolchains')}
          </WorkButton>
          <WorkButton
            work={work}
            id="btnTestLangDeploy"
            icon={<Rocket />}
            doing={say('Cross-compiling {p0} and deploying to phyBOARD-AM64x for hardware verification…', {
              p0: name,
            })}
            task={testOnBoard}
          >
            {say('Build, Deploy, and Test on Target')}
          </WorkButton>
        </div>
        {work.line}
        <div id="toolchainBox">
          {toolchains ? (
            <dl className="hub-facts">
              <ToolchainFacts name="① Rust" toolchain={toolchains.rust} />
              <ToolchainFacts name="② Go" toolchain={toolchains.go} />
              <ToolchainFacts name="③ C / C++" toolchain={toolchains.c_cpp} />
            </dl>
          ) : (
            <span className="hub-note">{say('Loading…')}</span>
          )}
        </div>
        {tests && <LanguageTestTable tests={tests} name={tests.name} />}
      </CardPart>
    </Card>
  );
}

function ToolchainFacts({ name, toolchain }: { name: string; toolchain: Toolchain }) {
  // One list serves all three toolchains. A digest that is null, undefined or empty renders
  // nothing, so a row shows just the ones its toolchain reports, each cut to 16 characters.
  const digests: [string, string | null | undefined][] = [
    [say('Verified ARM64 Static ELF SHA-256:'), toolchain.binary_sha256],
    [say('Verified C SHA-256:'), toolchain.c_binary_sha256],
    [say('C++ SHA-256:'), toolchain.cpp_binary_sha256],
  ];
  // A single target is preferred over the list of targets. Filtering before the join avoids a
  // stray dot: compiler "x" with targets ["a", "b"] reads "x · a, b", and without any target just
  // "x".
  return (
    <div>
      <dt>{name}</dt>
      <dd>
        {[toolchain.compiler, toolchain.target ?? toolchain.targets?.join(', ')].filter(Boolean).join(' · ')}{' '}
        <Tag tone={toolchain.ready ? 'ok' : 'err'}>{toolchain.ready ? say('READY') : say('Not ready')}</Tag>
        {digests.map(
          ([label, digest]) =>
            digest && (
              <p key={label} className="hub-note">
                {label} <code>{digest.slice(0, 16)}…</code>
              </p>
            ),
        )}
        {toolchain.build_error && <pre className="card-output">{toolchain.build_error}</pre>}
      </dd>
    </div>
  );
}
