/*
 * Lays out the deploy tab: tools above, targets and applications in the first sheet, and one of
 * four views in the second. The chosen view is kept in an atom, which the dock also watches to
 * restart its polling. The buttons hand the board to functions of the state modules, while
 * progress and failure are read back from atoms.
 */
import { useAtom, useAtomValue } from 'jotai';
import { RefreshCw, Rocket, Send } from 'lucide-react';
import type { BoardInventory } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { Button, type Segment } from '../../../../ui';
import { dockProjectAtom } from '../../cells';
import { PanelError, Sheet } from '../../frame/blocks';
import { Action, UNKNOWN, withoutSign } from '../blocks';
import { SwitchedPanel } from '../SwitchedPanel';
import { controlApplication, writeRunReport } from '../state/applications';
import type { Board } from '../state/board';
import {
  type DeployView,
  deployErrorAtom,
  deployingProjectAtom,
  deployRightModeAtom,
  inventoryDataAtom,
  inventoryLoadingAtom,
} from '../state/cells';
import { askAgentToFix, deployAndVerify } from '../state/deploying';
import { Applications } from './Applications';
import { Baseline, baselineOf } from './Baseline';
import './DeployTab.css';
import { LanguageTest } from './LanguageTest';
import { Receipts } from './Receipts';
import { TargetOutput } from './TargetOutput';
import { Targets } from './Targets';

/**
 * The keys are the values that the switch can store, so a new view needs an entry here and a
 * segment in viewsOf. Each view is given the board, though Baseline makes no use of it.
 */
const VIEWS = { logs: TargetOutput, receipt: Receipts, bsp: Baseline, multilang: LanguageTest };

/** Builds, deploys and stops the project's targets, and controls what is installed on the board. */
export function DeployTab({ board }: { board: Board }) {
  const [view, setView] = useAtom(deployRightModeAtom);
  // The labels carry counts, so they are built anew from the inventory on each render.
  const segments = viewsOf(useAtomValue(inventoryDataAtom));
  const View = VIEWS[view];
  return (
    <SwitchedPanel
      tools={<Tools board={board} />}
      views={{ segments, value: view, onChange: setView }}
      error={<ErrorBar board={board} />}
      share="wide-second"
      first={
        <Sheet>
          <Targets board={board} />
          <Applications board={board} />
        </Sheet>
      }
      second={<View board={board} />}
    />
  );
}

function Tools({ board }: { board: Board }) {
  const { projectName } = useAtomValue(dockProjectAtom);
  // Holds the name of the project being deployed, or null. The busy label uses this name and not
  // the dock's present project, so it stays right if another project is opened meanwhile.
  const deploying = useAtomValue(deployingProjectAtom);
  // Cleaning concerns the whole board, so it is sent without an application, unlike the actions in
  // the rows. Refresh is disabled while an inventory is loading.
  return (
    <>
      <Button
        size="small"
        icon={<Rocket />}
        busy={deploying !== null}
        tooltip={say(
          'Cross-compile active project, stage to board with SHA-256 verification, run health oracle, and capture stdout',
        )}
        onClick={() => void deployAndVerify(board)}
      >
        {deploying === null
          ? say('Deploy & Verify ({p0})', { p0: projectName })
          : say('Building & Deploying {p0}…', { p0: deploying })}
      </Button>
      <Action
        tooltip={say('Stop sandbox processes in /tmp/brenvik, remove temporary files, and restore safe LEDs')}
        onClick={() => void controlApplication(board, 'clean')}
      >
        {say('Clean /tmp')}
      </Action>
      <Action
        tooltip={say('Generate sanitized Markdown hardware run report in docs/runs/')}
        onClick={() => void writeRunReport(board)}
      >
        {say('Run Report')}
      </Action>
      <Action
        icon={<RefreshCw />}
        disabled={useAtomValue(inventoryLoadingAtom)}
        tooltip={say('Refresh on-board process & SHA-256 inventory')}
        onClick={() => void board.refresh('deploy')}
      >
        {say('Refresh')}
      </Action>
    </>
  );
}

/**
 * Until a good answer comes the patches are a dash, because the empty list from baselineOf would
 * read as zero. Without an inventory the label says 1909 pkgs and – patches; a good answer with
 * two patches says 2. The package count needs no such check, as it falls back to the factory's
 * number.
 */
function viewsOf(inventory: BoardInventory | null): Segment<DeployView>[] {
  const { packages, patches } = baselineOf(inventory);
  const counts = { packages, patches: inventory?.ok ? patches.length : UNKNOWN };
  return [
    { value: 'logs', label: say('Target Output') },
    { value: 'receipt', label: say('Deploy Output & Logs') },
    { value: 'bsp', label: say('BSP Baseline ({packages} pkgs · {patches} patches)', counts) },
    { value: 'multilang', label: say('4-Lang Compiler Benchmark') },
  ];
}

function ErrorBar({ board }: { board: Board }) {
  const error = useAtomValue(deployErrorAtom);
  if (!error) return null;
  // The button needs the debug context to pass on. An error without one is shown as text alone.
  const { text, debugContext } = error;
  return (
    <PanelError
      actions={
        debugContext && (
          <Action look="primary" icon={<Send />} onClick={() => void askAgentToFix(board, debugContext)}>
            {say(' Ask Agent to Fix')}
          </Action>
        )
      }
    >
      <b>{withoutSign(say('✗ Deployment Error:'))}</b> {text}
    </PanelError>
  );
}
