import { uiMessage } from '../../../shared/language/authoredText';
import { DESKTOP_TEMPLATE_ID } from '../../model/rules/projectTypes';
import type { TemplateEntry } from '../records';

export const TEMPLATES: readonly TemplateEntry[] = [
  {
    id: 'http-telemetry',
    project_type: 'arm-embedded-app',
    name: 'HTTP Telemetry & Onboard LED Service',
    recommended_peripherals: ['leds', 'i2c', 'remoteproc'],
    requires_display: false,
    is_desktop: false,
    description: uiMessage('ui.4128cb5223eb'),
  },
  {
    id: 'industrial-io',
    project_type: 'arm-embedded-app',
    name: 'Industrial SocketCAN + I²C Sensor Poller',
    recommended_peripherals: ['can0', 'i2c', 'watchdog', 'leds'],
    requires_display: false,
    is_desktop: false,
    description: uiMessage('ui.4033451447bb'),
  },
  {
    id: 'minimal',
    project_type: 'arm-embedded-app',
    name: 'Minimal Headless Daemon / CLI',
    recommended_peripherals: ['leds'],
    requires_display: false,
    is_desktop: false,
    description: uiMessage('ui.5a8e5c6d5330'),
  },
  {
    id: 'local-hmi-preview',
    project_type: 'arm-embedded-app',
    name: 'On-Device Touch HMI Screen Application',
    recommended_peripherals: ['display', 'leds'],
    requires_display: true,
    is_desktop: false,
    description: uiMessage('ui.c084fdd79a81'),
  },
  {
    id: DESKTOP_TEMPLATE_ID,
    project_type: 'desktop-app',
    name: 'Desktop Native Application (macOS / Windows 11 / Host OS)',
    recommended_peripherals: ['display', 'network', 'filesystem'],
    requires_display: false,
    is_desktop: true,
    description: uiMessage('ui.f6e04f041d8d'),
  },
  {
    // The flag only says where such services usually run; they run on boards too.
    id: 'backend-api-service',
    project_type: 'backend-service',
    name: 'Backend API Server & Telemetry Service (Host Server or ARM IPC Edge)',
    recommended_peripherals: ['network', 'filesystem'],
    requires_display: false,
    is_desktop: true,
    description: uiMessage('ui.3ce0488296ad'),
  },
  {
    id: 'bsp-dts-overlay',
    project_type: 'bsp-driver-dts',
    name: 'Device Tree Overlay (.dts → .dtbo) & /boot/uEnv.txt Porting',
    recommended_peripherals: ['gpio', 'i2c', 'spi', 'uart', 'can'],
    requires_display: false,
    is_desktop: false,
    description: uiMessage('ui.efbb1beaa77b'),
  },
  {
    id: 'bsp-kernel-module',
    project_type: 'bsp-driver-dts',
    name: 'Out-of-Tree Linux Kernel Driver (Kbuild + .c → .ko)',
    recommended_peripherals: ['gpio', 'i2c', 'spi', 'can'],
    requires_display: false,
    is_desktop: false,
    description: uiMessage('ui.f618bd0f99eb'),
  },
];
