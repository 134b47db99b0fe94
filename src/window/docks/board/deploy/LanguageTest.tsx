/*
 * The sheet lets the user pick one language or all four, start the test on the board and read one
 * line per result. The chosen language, the results and the project now being deployed live in
 * jotai atoms, so the component keeps no state of its own: it hands the board to chooseLanguage
 * and runLanguageTest and redraws when the atoms change. While the result list is empty, a note
 * naming the SSH target takes its place.
 */
import { useAtomValue } from 'jotai';
import { CircleCheck, OctagonX } from 'lucide-react';
import type { LanguageTest as TestResult } from '../../../../shared/answers/board';
import { say } from '../../../../shared/language';
import { Choice } from '../../../../ui';
import { useFrameActions } from '../../../frame/actions';
import { boardConnectionAtom } from '../../../state/projects/polls';
import { Sheet, SheetNote, SheetPart, ToolRow } from '../../frame/blocks';
import { Action, exactKib, Line, Words } from '../blocks';
import type { Board } from '../state/board';
import { deployingProjectAtom, deployLangAtom, deployResultsAtom } from '../state/cells';
import { chooseLanguage, runLanguageTest } from '../state/languageTest';

/** Proves that what the compilers of this computer build runs on the board. */
export function LanguageTest({ board }: { board: Board }) {
  const { handleChangeActiveProjectLang } = useFrameActions();
  // This value both selects the option and, in upper case, labels the button, so "cpp" reads CPP
  // there and "all" reads ALL.
  const lang = useAtomValue(deployLangAtom);
  const results = useAtomValue(deployResultsAtom);
  const { sshTarget } = useAtomValue(boardConnectionAtom);
  return (
    <Sheet capitals title={say('MULTI-LANGUAGE CROSS-COMPILER SELF-TEST')}>
      <ToolRow>
        <Choice
          className="board-language"
          aria-label={say('Language')}
          value={lang}
          onChange={(chosen) => chooseLanguage(board, chosen, handleChangeActiveProjectLang)}
        >
          <option value="rust">Rust (musl)</option>
          <option value="go">Go (arm64)</option>
          <option value="c">C (zig cc)</option>
          <option value="cpp">C++ (zig c++)</option>
          <option value="all">{say('All 4 Languages')}</option>
        </Choice>
        <Action
          look="default"
          disabled={useAtomValue(deployingProjectAtom) !== null}
          onClick={() => void runLanguageTest(board)}
        >
          {say('Run Benchmark ({lang})', { lang: lang.toUpperCase() })}
        </Action>
      </ToolRow>
      {results.length > 0 ? (
        <SheetPart>
          {results.map((result) => (
            <Result key={result.lang} result={result} />
          ))}
        </SheetPart>
      ) : (
        <SheetNote>
          {say(
            'Optional toolchain verification: test Rust, Go, C, and C++ static cross-compilation + hardware execution on',
          )}{' '}
          <code>{sshTarget}</code>.
        </SheetNote>
      )}
    </Sheet>
  );
}

function Result({ result }: { result: TestResult }) {
  // A time that the result leaves out counts as 0, so the line reads "0ms" for a step that
  // reported none.
  const { ok, lang, binary_name, size_bytes, build_ms = 0, deploy_and_run_ms = 0, target_sha256 } = result;
  // The keys must match the placeholders {size}, {build} and {run} of the message below.
  const figures = { size: exactKib(size_bytes), build: build_ms, run: deploy_and_run_ms };
  // A program that never reached the board has read no LED there.
  const onBoard = target_sha256 && (
    <>
      SHA: <code>{target_sha256.slice(0, 10)}</code> · LED:{' '}
      <code>{result.hardware_verification?.led_active_readback ?? (ok ? 'ok' : '-')}</code>
    </>
  );
  // Without a digest onBoard is falsy, so the deploy note takes the end of the line; with one, the
  // digest wins and the note is not shown.
  return (
    <Line end={onBoard || result.deploy_note}>
      <b>
        <Words tone={ok ? 'ok' : 'err'} icon={ok ? <CircleCheck /> : <OctagonX />}>
          [{lang.toUpperCase()}]
        </Words>
      </b>{' '}
      <code>{binary_name}</code> <Words>{say('({size} KiB · build {build}ms · run {run}ms)', figures)}</Words>
    </Line>
  );
}
