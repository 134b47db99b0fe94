/*
 * Puts a dynamic import of the settings view behind `later`.
 */
import { later } from '../frame/later';

export const LaterSettings = later(async () => (await import('./VavSettingsView')).VavSettingsView);
