import type { KeyRule, MenuEntry } from '../page/types';
import type { MenuItem } from '../types';
import { parseAccelerator, showAccelerator } from './accelerator';

/** The menu as pages draw it and match its keys; what was chosen comes back as a place in `items`. */
export interface MenuData {
  entries: MenuEntry[];
  keys: KeyRule[];
  items: MenuItem[];
}

export function describeMenu(menu: MenuItem[]): MenuData {
  const data: MenuData = { entries: [], keys: [], items: [] };
  data.entries = menu.map((item) => describeItem(item, data));
  return data;
}

function describeItem(item: MenuItem, data: MenuData): MenuEntry {
  const { label = '', accelerator = '', separator = false, enabled = true, submenu = [] } = item;
  const command = data.items.push(item) - 1;
  const stroke = parseAccelerator(accelerator);
  if (stroke && enabled) data.keys.push({ ...stroke, command });
  return {
    label,
    keys: showAccelerator(accelerator),
    separator,
    enabled,
    command,
    submenu: submenu.map((child) => describeItem(child, data)),
  };
}
