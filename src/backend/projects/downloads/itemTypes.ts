import type { Catalogs } from '../../catalog/catalogs';
import type { ResourceCategory } from '../../catalog/source/records';

const CATEGORY_OF_WORD = new Map<string, ResourceCategory>([
  ['hardware_profiles', 'boards'],
  ['board_package', 'boards'],
  ['profile', 'boards'],
  ['documentation_library', 'docs'],
  ['doc', 'docs'],
  ['skills_and_tools', 'skills'],
  ['skill', 'skills'],
  ['skill_tool', 'skills'],
]);

export const isCategoryWord = (word: string) => CATEGORY_OF_WORD.has(word);

/** What kind of item is meant: by the word of the request, else by the catalog that knows the id. */
export async function categoryOf(type: string, id: string, catalogs: Catalogs): Promise<ResourceCategory> {
  const named = CATEGORY_OF_WORD.get(type);
  if (named) return named;
  if (catalogs.hardwareProfiles().some((row) => row.id === id || row.package_id === id)) return 'boards';
  if ((await catalogs.documents()).some((row) => row.doc_id === id || row.id === id)) return 'docs';
  return catalogs.skills().some((row) => row.id === id || row.skill_name === id) ? 'skills' : 'boards';
}
