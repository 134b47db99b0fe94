/*
 * Draws the navigation of the library, with the focus places first and the categories below, then
 * the tick box for all personas and the refresh button. It keeps no state, so the marked place
 * changes only after the parent has taken over the selection.
 */
import { RefreshCw } from 'lucide-react';
import { t } from '../../shared/language';
import { Button, Count, classNames, TickBox } from '../../ui';
import { CATEGORY_PLACES, FOCUS_PLACES, type Place, placeName } from './places';

interface LibraryRailProps {
  place: Place;
  /** How many documents a section holds, as far as that is known. */
  counts: Partial<Record<Place, number>>;
  allPersonas: boolean;
  onSelect: (place: Place) => void;
  onAllPersonasChange: (all: boolean) => void;
  onRefresh: () => void;
}

/**
 * Fixed ids for the button and its count. A place that is not listed gets undefined, and React
 * then leaves the id attribute out.
 */
const ELEMENT_IDS: Partial<Record<Place, [button: string, count: string]>> = {
  active: ['docNavActive', 'docCountActive'],
  custom: ['docNavCustom', 'docCountCustom'],
  server: ['docTabServer', 'docCountServer'],
  all: ['docNavAll', 'docCountAll'],
};

export function LibraryRail(props: LibraryRailProps) {
  const { place, counts, allPersonas, onSelect, onAllPersonasChange, onRefresh } = props;
  // Used both as a callback of map and directly for 'all', which is why the button carries its own
  // key. The count is compared with undefined instead of being tested for truth: a known 0 is
  // shown, an unknown number is not.
  const entry = (id: Place) => (
    <button
      key={id}
      id={ELEMENT_IDS[id]?.[0]}
      type="button"
      aria-current={id === place ? 'page' : undefined}
      className={classNames('library-place', id === place && 'active')}
      onClick={() => onSelect(id)}
    >
      {placeName(id)}
      {counts[id] !== undefined && <Count id={ELEMENT_IDS[id]?.[1]}>{counts[id]}</Count>}
    </button>
  );
  return (
    <nav id="docLibRail" className="library-rail" aria-label={t('ui.doclib.tablistLabel')}>
      <h3>{t('ui.doclib.kb.group.focus')}</h3>
      {FOCUS_PLACES.map(entry)}
      <h3>{t('ui.doclib.kb.group.categories')}</h3>
      {entry('all')}
      <div id="docLibCategoryNav">{CATEGORY_PLACES.map(entry)}</div>
      <div className="library-rail-foot">
        <TickBox id="chkDocLibAllPersonas" checked={allPersonas} onChange={onAllPersonasChange}>
          {t('ui.doclib.scope.all')}
        </TickBox>
        <Button id="btnDocLibRefresh" size="small" look="plain" icon={<RefreshCw />} onClick={onRefresh}>
          {t('ui.doclib.action.refresh')}
        </Button>
      </div>
    </nav>
  );
}
