/*
 * Draws the side panel with facts about the board, the toolchains, the interfaces, two shortcut
 * buttons and a foot. Model, chip and toolchain names are fixed here; the project count, the skill
 * version and the interfaces come from the projects payload, and each has a fallback so that the
 * panel can be drawn before the payload arrives. `Facts` lays out the rows, and the foot reads the
 * connection for itself.
 */
import { useAtomValue } from 'jotai';
import { Download, Stethoscope } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../../../shared/language';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import { Button, Tag } from '../../../ui';
import { useHub } from '../page/HubPage';
import { connectionAtom, payloadAtom } from '../page/state';
import { projectsOf } from '../projects/projectFacts';
import { boardReach } from '../setup/boardReach';
import './HardwareDock.css';

/** The reference board's facts, the toolchains and the board's interfaces, at the left of every view. */
export function HardwareDock() {
  const hub = useHub();
  const payload = useAtomValue(payloadAtom);
  // An empty list stands in until the payload is there. The persona of the page takes part in the
  // choice, so the count need not be that of all projects.
  const own = projectsOf(payload?.projects ?? [], hub.parameters.persona);
  // Looks for the reference board, whatever board the active project has; undefined when the
  // catalog does not list it.
  const profile = payload?.catalog.hardware_profiles.find(({ id }) => id === REFERENCE_BOARD_PROFILE);
  // Takes the first entry, so the order in the catalog matters. An empty list gives undefined and
  // ends at the fallback, which shows as "v1.2.0".
  const skill = payload?.catalog.skills_and_tools[0]?.latest_version ?? '1.2.0';
  return (
    <aside className="hardware-dock" aria-label={t('ui.0276ad77bacd')}>
      <section>
        <h2>
          {t('ui.0f38ed5f0978')} <Tag>SR1.0 GP</Tag>
        </h2>
        <p id="statBoardModel">PHYTEC phyBOARD-AM64x ALPHA</p>
        <Facts
          rows={[
            ['SOM / SoC', 'PCM-072.A1 · AM6442'],
            ['JTAG ID', <code key="id">0x0bb3802f</code>],
            [t('ui.1abe91f94996'), 'Arago · 5.10.120'],
            [t('ui.34e108c0896d'), t('ui.79da27a19da0')],
          ]}
        />
      </section>
      <section>
        <h2>{t('ui.316c0003429a')}</h2>
        <Facts
          rows={[
            [
              t('ui.04e2a9728af7'),
              <span key="count" id="statProjectCount">
                {own.length}
              </span>,
            ],
            [t('ui.027840cfedb6'), <span key="version" id="statSkillVersion">{`v${skill}`}</span>],
            [t('ui.e4463dab866c'), 'aarch64-musl'],
            [t('ui.38cbde1e3b68'), 'linux/arm64'],
            ['C/C++ Zig', 'musl / gnu.2.30'],
          ]}
        />
      </section>
      <section>
        <h2>{t('ui.81a05de9de56')}</h2>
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
        {t('ui.baeae6de84d1')}
      </Button>
      <Button
        id="btnGoBoardSetup"
        className="dock-button"
        size="small"
        icon={<Stethoscope />}
        onClick={() => hub.switchView('setup')}
      >
        {t('ui.53a2eb3eaa17')}
      </Button>
      <DockFoot />
    </aside>
  );
}

/**
 * Shown when the profile is absent or names no peripherals at all; a profile with an empty list
 * keeps its empty list. The names double as React keys, so none may occur twice.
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
 * The name of a row is also its key, so names within one table must differ, in their translated
 * form too.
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
  // Read here and not in the dock, so that a new reading of the connection does not by itself
  // redraw the whole panel.
  const connection = useAtomValue(connectionAtom);
  return (
    <section className="dock-foot" aria-label={t('ui.73bb29f06f6e')}>
      <span>
        <span className={`board-dot ${connection ? boardReach(connection) : ''}`} /> PELM
      </span>
      <span>{location.host}</span>
      <span>aarch64-musl</span>
      <span>{t('ui.6a64fb283abc')}</span>
      <span className="dock-foot-board">AM6442-SR1.0-GP (0x0bb3802f)</span>
    </section>
  );
}
