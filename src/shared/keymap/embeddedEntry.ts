/*
 * Importing this module starts key forwarding for an embedded page.
 */
import { installEmbeddedKeybindings } from './embeddedKeybindings';

installEmbeddedKeybindings();
