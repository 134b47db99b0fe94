/*
 * Shows the state of the board's original system: its size, the files changed in it and its
 * services. One function first reduces the inventory to plain values with defaults. The deploy tab
 * uses it too, for the label of its switch, so label and sheet agree on the package count.
 */
import { useAtomValue } from 'jotai';
import { CircleCheck } from 'lucide-react';
import type { BoardInventory, FactoryService } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { Sheet, SheetPart } from '../../frame/blocks';
import { Line, Silence, Words, withoutSign } from '../blocks';
import { inventoryDataAtom } from '../state/cells';

/** The factory's image of the reference board. */
const FACTORY = { packages: 1909, files: 45_350 };

/**
 * Works without an inventory as well: null gives 1909 packages, 45350 files and two empty lists. A
 * reported count of 0 is also replaced by the factory's number. Services arrive either as a plain
 * list or inside an object, and leave as a list. An empty patch list can mean "not known", so a
 * caller must check the inventory before calling it zero.
 */
export function baselineOf(inventory: BoardInventory | null) {
  const { system_patches: patches = [], bsp_native: native } = inventory?.categories ?? {};
  return {
    packages: inventory?.summary?.opkg_package_count || FACTORY.packages,
    files: inventory?.summary?.opkg_factory_file_count || FACTORY.files,
    patches,
    services: Array.isArray(native) ? native : (native?.active_services ?? []),
  };
}

/** The system that the board came with: what has been changed in it, and its services. */
export function Baseline() {
  const inventory = useAtomValue(inventoryDataAtom);
  const { packages, files, patches, services } = baselineOf(inventory);
  // Before the first answer the upper part stays empty, since nothing can be said about changes
  // yet.
  return (
    <Sheet
      capitals
      title={say('FACTORY BSP BASELINE ({packages} OPKG PKGS · {files} FILES)', { packages, files })}
      aside={say('Read-Only Protected')}
    >
      <SheetPart>
        {patches.map(({ component, path }) => (
          <Line key={path} end={<code>{path}</code>}>
            <b>
              <Words tone="ask">{say('[MODIFIED BSP]')}</Words>
            </b>{' '}
            {component}
          </Line>
        ))}
        {inventory && patches.length === 0 && <NoPatches {...inventory} />}
      </SheetPart>
      {services.length > 0 && (
        <SheetPart>
          {services.map((service) => (
            <Line key={service.unit} end={stateOf(service)}>
              <b>
                <Words tone="ok">[BSP]</Words>
              </b>{' '}
              {service.unit}
            </Line>
          ))}
        </SheetPart>
      )}
    </Sheet>
  );
}

/** A board that has not answered has not said that nothing was changed. */
function NoPatches({ ok, error }: BoardInventory) {
  if (!ok) return <Silence error={error} />;
  return (
    <Words tone="ok" icon={<CircleCheck />}>
      {withoutSign(say('✓ Zero modified factory BSP / boot files (100% matches golden baseline).'))}
    </Words>
  );
}

/**
 * A service running as PID 412 on port 22 reads "PID 412 :22 · Read-Only"; a stopped one without a
 * port reads "stopped · Read-Only".
 */
function stateOf({ running, pid, port }: FactoryService): string {
  return `${running ? `PID ${pid}` : say('stopped')}${port ? ` :${port}` : ''}${say(' · Read-Only')}`;
}
