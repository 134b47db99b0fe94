/*
 * Draws the side column from the shared page state: fixed facts of the reference board, values
 * from the loaded payload, and a foot with the connection state. Each payload value has a
 * fallback, so the column is complete before the payload arrives and fills in when the atom
 * changes. The buttons change nothing here; they ask the hub to open the catalog or switch the
 * view.
 */
import { useAtomValue } from 'jotai';
import { Download, Stethoscope } from 'lucide-react';
import type { ReactNode } from 'react';
import { say } from '../../shared/language';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import { Button, Tag } from '../../ui';
import { useHub } from '../page/hubPage';
import { connectionAtom, payloadAtom } from '../page/state';
import { projectsOf } from '../projects/projectFacts';
import { boardReach } from '../setup/boardReach';
import './HardwareDock.css';

/** The reference board's facts, the toolchains and the board's interfaces, at the left of every view. */
export function HardwareDock() {
  const hub = useHub();
  const payload = useAtomValue(payloadAtom);
  // The count shown is that of the projects `projectsOf` returns for this persona, so it can
  // differ from the length of the payload's list. Before the payload is there, an empty list goes
  // in.
  const own = projectsOf(payload?.projects ?? [], hub.parameters.persona);
  // Stays undefined without a payload or when the catalog has no row with this id; the peripherals
  // then come from the list below.
  const profile = payload?.catalog.hardware_profiles.find(({ id }) => id === REFERENCE_BOARD_PROFILE);
  // Takes the first row, whichever it is, so the order of the catalog decides which version is
  // shown. The fallback covers a missing payload, an empty list and a row without a version; the
  // "v" is added where it is drawn.
  const skill = payload?.catalog.skills_and_tools[0]?.latest_version ?? '1.2.0';
  return (
    <aside className="hardware-dock" aria-label={say('Hardware and Toolchain Dock')}>
      <section>
        <h2>
          {say('Target Hardware')} <Tag>SR1.0 GP</Tag>
        </h2>
        <p id="statBoardModel">PHYTEC phyBOARD-AM64x ALPHA</p>
        <Facts
          rows={[
            ['SOM / SoC', 'PCM-072.A1 · AM6442'],
            ['JTAG ID', <code key="id">0x0bb3802f</code>],
            [say('OS / Kernel'), 'Arago · 5.10.120'],
            [say('Display'), say('none (Headless)')],
          ]}
        />
      </section>
      <section>
        <h2>{say('Skill & Toolchains')}</h2>
        <Facts
          rows={[
            [
              say('Projects'),
              <span key="count" id="statProjectCount">
                {own.length}
              </span>,
            ],
            [say('Workspace Skill'), <span key="version" id="statSkillVersion">{`v${skill}`}</span>],
            [say('Rust Target'), 'aarch64-musl'],
            [say('Go Target'), 'linux/arm64'],
            ['C/C++ Zig', 'musl / gnu.2.30'],
          ]}
        />
      </section>
      <section>
        <h2>{say('Board Public Interfaces')}</h2>
        <div id="dockPeripheralsBox" className="tag-list">
          {(profile?.peripherals ?? USUAL_PERIPHERALS).map((name) => (
            <Tag key={name}>{name}</Tag>
          ))}
        </div>
      </section>
      <Button
        id="btnHeroDownloads"
        className="dock-button"
        size="small"
        icon={<Download />}
        onClick={() => hub.openDialog({ kind: 'catalog' })}
      >
        {say('Catalog · Download Profiles / Skills')}
      </Button>
      <Button
        id="btnGoBoardSetup"
        className="dock-button"
        size="small"
        icon={<Stethoscope />}
        onClick={() => hub.switchView('setup')}
      >
        {say('Board Doctor & Bootloader')}
      </Button>
      <DockFoot />
    </aside>
  );
}

/**
 * Stands in when the profile or its peripherals are missing. An empty list in the profile is kept
 * and draws no tags, since `??` passes over only null and undefined. The names are also React
 * keys, so they must not repeat.
 */
const USUAL_PERIPHERALS = [
  'gpio',
  'uart',
  'spi',
  'i2c',
  'can',
  'ethernet',
  'usb',
  'rtc',
  'tpm',
  'watchdog',
  'leds',
  'buttons',
  'remoteproc',
];

/**
 * The name doubles as the React key, so the labels within one table must differ, in translation as
 * well.
 */
function Facts({ rows }: { rows: [name: string, value: ReactNode][] }) {
  return (
    <dl className="dock-facts">
      {rows.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** Where the page comes from. It stands here so that the window has one status bar. */
function DockFoot() {
  // Without a known connection the dot keeps its base class alone.
  const connection = useAtomValue(connectionAtom);
  return (
    <section className="dock-foot" aria-label={say('Workbench Status Bar')}>
      <span>
        <span className={`board-dot ${connection ? boardReach(connection) : ''}`} /> PELM
      </span>
      <span>{location.host}</span>
      <span>aarch64-musl</span>
      <span>{say('Ayu Light')}</span>
      <span className="dock-foot-board">AM6442-SR1.0-GP (0x0bb3802f)</span>
    </section>
  );
}
