import { DEFAULT_DOWNLOAD_SERVER_URL } from '../../../shared/projects/defaults';
import { HARDWARE_PROFILES } from './hardwareProfiles';
import { SKILLS_AND_TOOLS } from './skillsAndTools';
import { TEMPLATES } from './templates';

/** What can be had without any server. */
export const SERVER_DOWNLOAD_CATALOG = {
  server_url: DEFAULT_DOWNLOAD_SERVER_URL,
  hardware_profiles: HARDWARE_PROFILES,
  skills_and_tools: SKILLS_AND_TOOLS,
  templates: TEMPLATES,
};
