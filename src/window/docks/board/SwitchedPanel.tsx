import type { ReactNode } from 'react';
import { say } from '../../../shared/language';
import { Choice, type Segment, SegmentedSwitch } from '../../../ui';
import { Columns, ToolRow } from '../frame/blocks';
import './SwitchedPanel.css';

interface Views<View extends string> {
  segments: Segment<View>[];
  value: View;
  onChange: (view: View) => void;
}

interface SwitchedPanelProps<View extends string> {
  tools: ReactNode;
  /** What `second` can show. */
  views: Views<View>;
  error?: ReactNode;
  share?: 'even' | 'wide-second';
  first: ReactNode;
  second: ReactNode;
}

/** A tool row and two sheets. The switch ends the row; with stacked sheets it stands above the one that it switches. */
export function SwitchedPanel<View extends string>(props: SwitchedPanelProps<View>) {
  const { tools, views, error, share, first, second } = props;
  return (
    <>
      <ToolRow>
        {tools}
        <ViewSwitch place="row" {...views} />
      </ToolRow>
      {error}
      <Columns share={share} className="board-columns">
        {first}
        <ViewSwitch place="stacked" {...views} />
        {second}
      </Columns>
    </>
  );
}

/** Where its segments do not fit side by side, it is a drop-down list. */
function ViewSwitch<View extends string>({ place, ...views }: Views<View> & { place: 'row' | 'stacked' }) {
  const { segments, value, onChange } = views;
  const choose = (chosen: string) => onChange(segments.find((view) => view.value === chosen)?.value ?? value);
  return (
    <div className={`board-switch board-switch--${place}`} data-views={segments.length}>
      <SegmentedSwitch small label={say('View')} {...views} />
      <Choice aria-label={say('View')} value={value} onChange={choose}>
        {segments.map((view) => (
          <option key={view.value} value={view.value}>
            {view.label}
          </option>
        ))}
      </Choice>
    </div>
  );
}
