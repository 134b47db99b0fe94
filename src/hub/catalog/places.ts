/*
 * Names the places of the document library and turns a place into translated text. The two
 * constant lists also give the types, so a new entry widens `Place` without a second edit, and
 * `isCategory` tells the groups apart at run time. Translation keys are built from the place
 * itself, so a new entry needs its texts too.
 */
import { t } from '../../shared/language';

/** The sections of the document library, and the server's catalog beside them. */
export const FOCUS_PLACES = ['active', 'custom', 'server'] as const;
export const CATEGORY_PLACES = ['armBoards', 'core', 'desktop', 'product'] as const;

export type Category = (typeof CATEGORY_PLACES)[number];
export type Place = (typeof FOCUS_PLACES)[number] | 'all' | Category;

export const isCategory = (place: Place): place is Category =>
  CATEGORY_PLACES.some((category) => category === place);

export const placeName = (place: Place): string =>
  isCategory(place) ? t(`ui.doclib.kb.cat.${place}`) : t(`ui.doclib.kb.nav.${place}`);

export interface BannerFacts {
  count: number;
  projectName: string | undefined;
  context: string;
  persona: string;
}

/** Says what the list shows. */
export function bannerText(place: Place, { count, projectName, context, persona }: BannerFacts): string {
  switch (place) {
    case 'active':
      return projectName
        ? t('ui.doclib.kb.banner.activeProject', { project: projectName, context, count })
        : t('ui.doclib.kb.banner.noProject', { count, persona });
    case 'custom':
    case 'server':
    case 'product':
      return t(`ui.doclib.kb.banner.${place}`);
    case 'all':
      return t('ui.doclib.kb.banner.all', { count });
    // Categories other than 'product' end here: 'core' fills the shared sentence with the text of
    // `ui.doclib.kb.cat.core`.
    default:
      return t('ui.doclib.kb.banner.category', { category: placeName(place) });
  }
}
