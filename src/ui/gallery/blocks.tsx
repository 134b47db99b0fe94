/*
 * Renders one page that shows the shared controls side by side in their different looks and
 * states, filled with sample text. Each section is a component without props, and the render call
 * at the end places them in titled panels. Only the tabs, the worktree switch and the layout
 * switch keep state; other controls that need a handler get one that does nothing. Menus and the
 * dialog are drawn in place from the class names of the real ones, so nothing has to be opened to
 * be seen.
 */
import {
  ArrowRight,
  Bug,
  Check,
  Columns2,
  Columns3,
  Grid2x2,
  Info,
  Keyboard,
  List,
  Plus,
  RefreshCw,
  Rocket,
  Scan,
  Search,
  Settings,
  SquareTerminal,
  Stethoscope,
  Trash2,
  X,
} from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import {
  Button,
  type ButtonProps,
  Card,
  CardPart,
  Choice,
  Count,
  EmptyNote,
  IconButton,
  KeyLabel,
  MenuDivider,
  MenuHeading,
  MenuItem,
  Message,
  ProgressBar,
  Radio,
  SearchField,
  SegmentedSwitch,
  Skeleton,
  Switch,
  Tabs,
  Tag,
  TextField,
  TickBox,
  Toast,
  Working,
} from '..';
import './gallery.css';

/**
 * The columns of the button table: a heading and the props that put a button in that state. Hover,
 * pressed and focus can't be held by several buttons at once, so they are marked with a
 * `data-force` attribute, while disabled and busy are real props. The name is also the React key
 * and must stay unique.
 */
const STATES: [string, Record<string, unknown>][] = [
  ['Rest', {}],
  ['Hover', { 'data-force': 'hover' }],
  ['Pressed', { 'data-force': 'active' }],
  ['Focus', { 'data-force': 'focus' }],
  ['Disabled', { disabled: true }],
  ['Busy', { busy: true }],
];

/**
 * The rows of the button table. A row names only what differs from a plain Button, so "Default"
 * shows whatever look and size Button takes when none is given.
 */
const BUTTONS: [string, ButtonProps][] = [
  ['Default', { icon: <RefreshCw />, children: 'Refresh' }],
  ['Primary', { look: 'primary', icon: <Plus />, children: 'Create' }],
  ['Plain', { look: 'plain', children: 'Run Tests' }],
  ['Answer', { look: 'answer', icon: <Check />, children: 'Approve' }],
  ['Danger', { look: 'danger', children: 'Stop Goal' }],
  ['Small', { size: 'small', icon: <X />, children: 'Deny' }],
];

/**
 * For controls that must have a handler but should keep the state they are drawn in. The value is
 * a constant, so a click on a tick box with `checked` calls this, nothing is stored, and React
 * sets the box back to ticked.
 */
const nothing = () => {};

/**
 * Takes no style, which is why the menu section in the render call below is written out by hand:
 * it has to span two grid rows.
 */
function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="gallery-panel">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

/**
 * Lays out the table as one flat run of cells: an empty corner and six headings, then for each row
 * its name and six buttons, so seven cells a row. A new entry in STATES makes every row one cell
 * longer, and the grid has to have a column for it. State props are spread after those of the
 * button, so they win where both set the same one. Keys join row and column, such as
 * "DefaultHover".
 */
function Buttons() {
  return (
    <div className="gallery-buttons">
      <span />
      {STATES.map(([name]) => (
        <span key={name}>{name}</span>
      ))}
      {BUTTONS.map(([name, button]) => [
        <span key={name}>{name}</span>,
        ...STATES.map(([state, props]) => <Button key={name + state} {...button} {...props} />),
      ])}
      <span>Icon</span>
      {STATES.map(([state, props]) => (
        <IconButton key={state} label="Search" icon={<Search />} {...props} />
      ))}
    </div>
  );
}

/**
 * The mixed tick box needs its own prop beside `checked={false}`: HTML has no attribute for that
 * state, so TickBox sets `indeterminate` on the element after rendering. The two radios share no
 * `name`, so the browser does not treat them as one group and each shows just what its `checked`
 * says.
 */
function Fields() {
  return (
    <>
      <div style={{ display: 'grid', gridTemplateColumns: '170px 178px', gap: '14px' }}>
        <TextField label="Rest" placeholder="feat/my-task" />
        <TextField label="Focus" defaultValue="feat/can-fd" data-force="focus" />
        <Choice label="Choice">
          <option>HEAD (current)</option>
        </Choice>
        <TextField label="Disabled" placeholder="All options added" disabled />
        <TextField
          label="Error"
          code
          defaultValue="feat/can telemetry"
          error="A branch name cannot contain a blank."
        />
        <SearchField value="font" onChange={nothing} aria-label="Search" />
      </div>
      <div className="gallery-row" style={{ gap: 14, marginTop: 8 }}>
        <TickBox aria-label="off" checked={false} onChange={nothing} />
        <TickBox aria-label="on" checked onChange={nothing} />
        <TickBox aria-label="mixed" checked={false} mixed onChange={nothing} />
        <TickBox aria-label="disabled" checked={false} disabled onChange={nothing} />
        <TickBox aria-label="focus" checked onChange={nothing} data-force="focus" />
        <Radio aria-label="off" checked={false} onChange={nothing} />
        <Radio aria-label="on" checked onChange={nothing} />
        <Switch aria-label="off" checked={false} onChange={nothing} />
        <Switch aria-label="on" checked onChange={nothing} />
        <Switch aria-label="disabled" checked={false} disabled onChange={nothing} />
      </div>
    </>
  );
}

/**
 * The switch that uses these shows icons only, so each label appears as the accessible name and
 * the tooltip instead of as text.
 */
const LAYOUTS = [
  { value: 'tabs', label: 'One', icon: <List /> },
  { value: 'split-2', label: 'Two', icon: <Columns2 /> },
  { value: 'split-3', label: 'Three', icon: <Columns3 /> },
  { value: 'grid-4', label: 'Four', icon: <Grid2x2 /> },
];

/**
 * Here the arrow keys can be compared. In Tabs, left and right also click the tab they reach, so
 * the selection moves along. In a SegmentedSwitch they only move the focus: from "Three", the
 * right arrow focuses "Four", but `layout` stays "split-3" until that button is pressed.
 */
function TabsAndSwitches() {
  // Must be the id of one of the tabs below. Tabs has no fallback as SegmentedSwitch does: with an
  // unknown id each tab gets tabIndex -1 and the Tab key can't reach the list.
  const [tab, setTab] = useState('deploy');
  const [worktree, setWorktree] = useState('new');
  const [layout, setLayout] = useState('split-3');
  return (
    <div className="gallery-stack" style={{ alignItems: 'flex-start', gap: 12 }}>
      <Tabs
        label="Panels"
        active={tab}
        onSelect={setTab}
        tabs={[
          { id: 'deploy', label: 'deploy.apps', icon: <Rocket />, tag: <Tag tone="ok">1/2 RUN</Tag> },
          { id: 'debug', label: 'diagnose.logs', icon: <Bug />, tag: <Tag tone="err">SIGSEGV</Tag> },
          { id: 'preview', label: 'gui.simulator', icon: <Scan />, tag: <Tag>INSPECT</Tag> },
        ]}
      />
      <div className="gallery-row" style={{ gap: 16 }}>
        <SegmentedSwitch
          label="Worktree"
          value={worktree}
          onChange={setWorktree}
          segments={[
            { value: 'new', label: 'New worktree' },
            { value: 'existing', label: 'Use existing worktree' },
          ]}
        />
        <SegmentedSwitch
          label="Filter"
          value="all"
          onChange={nothing}
          segments={[
            { value: 'all', label: 'All' },
            { value: 'prompts', label: 'Prompts' },
            { value: 'permissions', label: 'Permissions & Escalations' },
          ]}
        />
      </div>
      <SegmentedSwitch label="Layout" iconsOnly value={layout} onChange={setLayout} segments={LAYOUTS} />
      <div className="gallery-row">
        <span style={{ font: 'var(--type-note)', color: 'var(--ink-3)' }}>
          After half a second of rest the button unfolds its name and shows:
        </span>
        <span className="ui-tooltip">Monitor agent tasks and approvals</span>
      </div>
      <div className="gallery-row">
        <Tag>SERVICE</Tag>
        <Tag tone="run">BUILDING</Tag>
        <Tag tone="ok">BUILT</Tag>
        <Tag tone="ask">STARTING</Tag>
        <Tag tone="err">BUILD FAILED</Tag>
        <Tag tone="outline">ARM</Tag>
        <Count>7</Count>
        <Count waiting>! 2</Count>
        <KeyLabel>Ctrl+K</KeyLabel>
      </div>
    </div>
  );
}

/**
 * Both menus are plain boxes with the popover and menu classes, so they stand open in the page
 * without a button to open them. The first shows hints, a forced hover and a disabled item, the
 * second items that can be ticked. "Reset defaults" passes no `checked` at all, as it is an action
 * and not a choice.
 */
function Menus() {
  return (
    <>
      <div className="ui-popover ui-menu">
        <MenuHeading>PELM-ARM · v0.0.2-b0122</MenuHeading>
        <MenuItem icon={<Info />} hint="v0.0.2-b0122" onSelect={nothing}>
          About Me
        </MenuItem>
        <MenuDivider />
        <MenuItem icon={<Settings />} hint="Ctrl+," onSelect={nothing} data-force="hover">
          Settings…
        </MenuItem>
        <MenuItem icon={<Keyboard />} hint="Ctrl+K Ctrl+S" onSelect={nothing}>
          Keymap & Hotkeys
        </MenuItem>
        <MenuItem icon={<Plus />} hint="Ctrl+N" onSelect={nothing}>
          New Agent Terminal…
        </MenuItem>
        <MenuDivider />
        <MenuItem icon={<Stethoscope />} hint="board.doctor" disabled onSelect={nothing}>
          Hardware Doctor
        </MenuItem>
        <MenuItem icon={<SquareTerminal />} hint="kest-desktop" onSelect={nothing}>
          Open pelm-desktop Window
        </MenuItem>
      </div>
      <h3 style={{ marginTop: 13, marginBottom: 6 }}>Menu with choices</h3>
      <div className="ui-popover ui-menu">
        <MenuHeading>Terminal Card Display</MenuHeading>
        <MenuItem checked onSelect={nothing}>
          Branch
        </MenuItem>
        <MenuItem checked onSelect={nothing}>
          Working directory (pwd)
        </MenuItem>
        <MenuItem checked={false} onSelect={nothing}>
          Status label
        </MenuItem>
        <MenuItem checked={false} onSelect={nothing}>
          Agent tag
        </MenuItem>
        <MenuDivider />
        <MenuItem onSelect={nothing}>Reset defaults</MenuItem>
      </div>
    </>
  );
}

/**
 * Repeats the markup of Dialog in plain elements. The real one calls showModal as soon as it is
 * mounted, which would lay it over the page and make the other panels inert. The price is that
 * changes to the header, body or footer there have to be made here as well, and so does the width:
 * 520 is what Dialog uses for "question".
 */
function DialogDrawing() {
  const box = useRef<HTMLDivElement>(null);
  return (
    <div ref={box} className="gallery-veil">
      <div className="ui-dialog ui-dialog-frame" style={{ flex: '0 1 520px' }}>
        <header className="ui-dialog-title">
          <Trash2 />
          <h2>Delete Project Confirmation</h2>
          <IconButton label="Close" icon={<X />} />
        </header>
        <div className="ui-dialog-body gallery-stack">
          <p>
            Remove project <b>rs485-bridge-firmware-migration-2026</b>?
          </p>
          <p style={{ font: 'var(--type-note)', color: 'var(--ink-3)' }}>
            Directory path: <code>~/code/plant-north/rs485-bridge-firmware-migration-2026</code>
          </p>
          <TickBox checked onChange={nothing}>
            Also permanently delete the project folder from disk
          </TickBox>
          <Message tone="err">The folder is open in another program. Close it and try again.</Message>
        </div>
        <footer className="ui-dialog-footer">
          <span className="ui-dialog-space" />
          <Button data-force="focus">Cancel</Button>
          <Button look="delete" icon={<Trash2 />}>
            Delete Folder Permanently
          </Button>
        </footer>
      </div>
    </div>
  );
}

/**
 * The progress and the seconds are fixed numbers, so these samples show one moment of a wait and
 * need no timer here.
 */
function Loading() {
  return (
    <div className="gallery-stack">
      <Working>Checking project worktrees…</Working>
      <ProgressBar label="Worktrees" value={0.36} />
      <Working seconds={12.4}>AI is inspecting context and drafting acceptance criteria & gates…</Working>
      <Card>
        <CardPart>
          <Skeleton lines={[43, 86, 69]} />
        </CardPart>
      </Card>
      <h3 style={{ margin: '8px 0 0' }}>Nothing here</h3>
      <Card>
        <EmptyNote>No matching projects</EmptyNote>
      </Card>
    </div>
  );
}

/**
 * A document has one focused element at a time, so the rings on three buttons side by side come
 * from `data-force` and not from real focus.
 */
function FocusRings() {
  return (
    <>
      <div className="ui-popover" style={{ width: 325, padding: 12 }}>
        <b>Launch your first coding agent</b>
        <p>Open a terminal with New Terminal and type your task. Shift+Enter starts a new line.</p>
        <div className="gallery-row">
          <Button look="plain" size="small" icon={<ArrowRight />}>
            MICRO-TOUR
          </Button>
          <Button look="plain" size="small">
            Don't show tips
          </Button>
          <Button look="primary" size="small">
            Got it
          </Button>
        </div>
      </div>
      <h3 style={{ marginTop: 14 }}>Focus ring</h3>
      <div className="gallery-row" style={{ gap: 12 }}>
        <Button data-force="focus">Open</Button>
        <Button look="primary" data-force="focus">
          Create
        </Button>
        <IconButton label="Search" icon={<Search />} data-force="focus" />
      </div>
    </>
  );
}

// Runs as soon as the module is loaded, so the page must already contain an element with the id
// "root". The cast only satisfies the type checker; with no such element createRoot throws and
// nothing is drawn.
createRoot(document.getElementById('root') as HTMLElement).render(
  <main className="gallery gallery--blocks">
    <Panel title="Buttons">
      <Buttons />
    </Panel>
    <Panel title="Fields">
      <Fields />
    </Panel>
    <section className="gallery-panel" style={{ gridRow: 'span 2' }}>
      <h2>Menu</h2>
      <Menus />
    </section>
    <Panel title="Tabs, switches, bar buttons">
      <TabsAndSwitches />
    </Panel>
    <Panel title="Messages">
      <div className="gallery-stack">
        <Message tone="ok" onDismiss={nothing}>
          Saved terminal.font_size to settings.json
        </Message>
        <Message tone="err" onDismiss={nothing}>
          Failed to create worktree: the branch is already checked out.
        </Message>
        <Message tone="ask">A new agent here shares the same files and branch.</Message>
        <Toast onDismiss={nothing}>Created project “thermal-watchdog”.</Toast>
      </div>
    </Panel>
    <Panel title="Dialog">
      <DialogDrawing />
    </Panel>
    <Panel title="Loading">
      <Loading />
    </Panel>
    <Panel title="Coach mark and guide callout">
      <FocusRings />
    </Panel>
  </main>,
);
