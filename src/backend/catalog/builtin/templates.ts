/*
 * Lists the built-in templates that a project can start from, as plain data without any logic.
 * Each row ties an id to a project type, the peripherals it suggests and two flags about display
 * and desktop use. The built-in catalog passes the list on unchanged, beside the hardware profiles
 * and the skills.
 */
import { uiText } from '../../../shared/language/authoredText';
import { DESKTOP_TEMPLATE_ID } from '../../../shared/projects/defaults';
import type { TemplateEntry } from '../records';

/**
 * The id is what tells rows apart, since several share a project_type: four are arm-embedded-app
 * and two are bsp-driver-dts. Recommended peripherals are not requirements: the desktop row
 * suggests display but leaves requires_display false, and only local-hmi-preview sets it. Nor does
 * is_desktop single out desktop programs, as backend-api-service sets it too; project_type makes
 * that distinction. Peripheral names are plain strings, and industrial-io says can0 where the bsp
 * rows say can, so an exact comparison treats them as different. The desktop id comes from the
 * shared defaults, which keeps it the same wherever that constant is used.
 */
export const TEMPLATES: readonly TemplateEntry[] = [
  {
    id: 'http-telemetry',
    project_type: 'arm-embedded-app',
    name: 'HTTP Telemetry & Onboard LED Service',
    recommended_peripherals: ['leds', 'i2c', 'remoteproc'],
    requires_display: false,
    is_desktop: false,
    description: uiText(
      'REST API serving live CPU/RAM/remoteproc telemetry and controlling /sys/class/leds (pca953x).',
    ),
  },
  {
    id: 'industrial-io',
    project_type: 'arm-embedded-app',
    name: 'Industrial SocketCAN + I²C Sensor Poller',
    recommended_peripherals: ['can0', 'i2c', 'watchdog', 'leds'],
    requires_display: false,
    is_desktop: false,
    description: uiText(
      'Headless daemon polling can0 frames and I2C sensors with hardware watchdog keepalive.',
    ),
  },
  {
    id: 'minimal',
    project_type: 'arm-embedded-app',
    name: 'Minimal Headless Daemon / CLI',
    recommended_peripherals: ['leds'],
    requires_display: false,
    is_desktop: false,
    description: uiText(
      'Lightweight static ARM64 binary reading /proc/device-tree/model with safe-state cleanup.',
    ),
  },
  {
    id: 'local-hmi-preview',
    project_type: 'arm-embedded-app',
    name: 'On-Device Touch HMI Screen Application',
    recommended_peripherals: ['display', 'leds'],
    requires_display: true,
    is_desktop: false,
    description: uiText(
      'Requires a target board with a physical LVDS/HDMI/DSI display interface and GPU/DRM.',
    ),
  },
  {
    id: DESKTOP_TEMPLATE_ID,
    project_type: 'desktop-app',
    name: 'Desktop Native Application (macOS / Windows 11 / Host OS)',
    recommended_peripherals: ['display', 'network', 'filesystem'],
    requires_display: false,
    is_desktop: true,
    description: uiText(
      'Final binary runs on Desktop OS (macOS Mach-O / Windows 11 .exe) instead of embedded ARM Linux.',
    ),
  },
  {
    // The flag only says where such services usually run; they run on boards too.
    id: 'backend-api-service',
    project_type: 'backend-service',
    name: 'Backend API Server & Telemetry Service (Host Server or ARM IPC Edge)',
    recommended_peripherals: ['network', 'filesystem'],
    requires_display: false,
    is_desktop: true,
    description: uiText(
      'HTTP/REST/WebSocket API server with /health probe for Host/Cloud Server or ARM IPC Edge.',
    ),
  },
  {
    id: 'bsp-dts-overlay',
    project_type: 'bsp-driver-dts',
    name: 'Device Tree Overlay (.dts → .dtbo) & /boot/uEnv.txt Porting',
    recommended_peripherals: ['gpio', 'i2c', 'spi', 'uart', 'can'],
    requires_display: false,
    is_desktop: false,
    description: uiText(
      'Compiles .dts overlay with dtc -@ and configures /boot/uEnv.txt with 5-layer anti-brick guard.',
    ),
  },
  {
    id: 'bsp-kernel-module',
    project_type: 'bsp-driver-dts',
    name: 'Out-of-Tree Linux Kernel Driver (Kbuild + .c → .ko)',
    recommended_peripherals: ['gpio', 'i2c', 'spi', 'can'],
    requires_display: false,
    is_desktop: false,
    description: uiText(
      'Linux kernel module scaffold targeting board kernel vermagic with insmod/rmmod/dmesg verification.',
    ),
  },
];
