/*
 * Turns the icon name of a settings category into a small lucide icon.
 */
import {
  Bell,
  Bot,
  Cpu,
  FlaskConical,
  Globe,
  Keyboard,
  KeyRound,
  Layers,
  LayoutDashboard,
  type LucideIcon,
  Terminal,
  Wrench,
} from 'lucide-react';

const ICONS: Readonly<Record<string, LucideIcon>> = {
  layout: LayoutDashboard,
  globe: Globe,
  terminal: Terminal,
  bell: Bell,
  bot: Bot,
  layers: Layers,
  key: KeyRound,
  cpu: Cpu,
  wrench: Wrench,
  flask: FlaskConical,
  keyboard: Keyboard,
};

export function renderCategoryIcon(name: string) {
  // A name without an entry in the table finds undefined, and the category is then drawn without
  // an icon.
  const Icon = ICONS[name];
  return Icon ? <Icon size={14} /> : null;
}
