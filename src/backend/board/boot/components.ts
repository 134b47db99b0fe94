import { DEFAULT_MDNS_HOST } from '../../../shared/settings/defaults';
import { TARGET_BOOT_BACKUP_DIR } from '../link/boardPaths';

export interface BootComponentSpec {
  group: 'bootloader' | 'kernel';
  /** The file's name, also of its saved copies. */
  name: string;
  target_path: string;
  /** A link that must point to the file. */
  symlink_path?: string;
  /** A second copy that must equal it. */
  mirror_path?: string;
  /** The maker's digest of the image; empty as long as it is not known. */
  official_sha256: string;
  min_bytes: number;
  max_bytes: number;
  magic_type: 'x509_tiboot3' | 'fdt_fit' | 'ascii_text' | 'arm64_image';
  description: string;
}

export type BootComponent = BootComponentSpec & { key: string };

/** What the board's image calls the variant with GP silicon. */
export const MACHINE_NAME = DEFAULT_MDNS_HOST.split('.')[0] ?? '';

const BOOT_PARTITION = '/run/media/mmcblk1p1';
const KIB = 1024;
const MIB = 1024 * KIB;

const onBootPartition = (name: string) =>
  ({ group: 'bootloader', name, target_path: `${BOOT_PARTITION}/${name}`, official_sha256: '' }) as const;
const besideKernel = (name: string) =>
  ({ group: 'kernel', name, target_path: `/boot/${name}`, official_sha256: '' }) as const;
const overlay = (name: string, description: string): BootComponentSpec => ({
  ...besideKernel(name),
  mirror_path: `${BOOT_PARTITION}/${name}`,
  min_bytes: 256,
  max_bytes: 256 * KIB,
  magic_type: 'fdt_fit',
  description,
});

export const BOOT_COMPONENTS = {
  tiboot3: {
    ...onBootPartition('tiboot3.bin'),
    min_bytes: 100_000,
    max_bytes: 2 * MIB,
    magic_type: 'x509_tiboot3',
    description: `R5 SPL + DMSC SYSFW (MUST match SR1.0 GP silicon ${MACHINE_NAME})`,
  },
  tispl: {
    ...onBootPartition('tispl.bin'),
    min_bytes: 100_000,
    max_bytes: 4 * MIB,
    magic_type: 'fdt_fit',
    description: 'ATF + OP-TEE + Cortex-A53 SPL FIT image',
  },
  'u-boot': {
    ...onBootPartition('u-boot.img'),
    min_bytes: 200_000,
    max_bytes: 4 * MIB,
    magic_type: 'fdt_fit',
    description: 'U-Boot proper FIT image',
  },
  uenv: {
    ...onBootPartition('uEnv.txt'),
    min_bytes: 16,
    max_bytes: 64 * KIB,
    magic_type: 'ascii_text',
    description: 'U-Boot environment and overlay configuration',
  },
  kernel: {
    ...besideKernel('Image-5.10.120'),
    symlink_path: '/boot/Image',
    min_bytes: 4_000_000,
    max_bytes: 64 * MIB,
    magic_type: 'arm64_image',
    description: 'Linux 5.10.120 ARM64 Kernel Image (/boot/Image -> Image-5.10.120)',
  },
  dtb: {
    ...besideKernel('k3-am642-phyboard-electra-rdk.dtb'),
    min_bytes: 4096,
    max_bytes: MIB,
    magic_type: 'fdt_fit',
    description: 'Primary Flattened Device Tree (PHYTEC phyBOARD-Electra-AM642)',
  },
  'dtbo-pcie': overlay(
    'k3-am64-phyboard-electra-rdk-pcie-usb2.dtbo',
    'Device Tree Overlay: PCIe / USB 2.0 serdes0',
  ),
  'dtbo-uart3': overlay(
    'k3-am64-phyboard-electra-x27-uart3-spi1.dtbo',
    'Device Tree Overlay: X27 expansion header UART3 + SPI1',
  ),
} satisfies Record<string, BootComponentSpec>;

/** In the order in which every operation takes them. */
export const ALL_COMPONENTS: readonly BootComponent[] = Object.entries(BOOT_COMPONENTS).map(
  ([key, spec]) => ({ key, ...spec }),
);

export const componentNamed = (key: string) => ALL_COMPONENTS.find((component) => component.key === key);

/** The components that a key or the name of a group stands for. */
export function componentsOf(selection: string): BootComponent[] {
  const groupName = ({ group }: BootComponent) => (group === 'kernel' ? 'kernel-all' : group);
  return ALL_COMPONENTS.filter((component) =>
    ['all', component.key, groupName(component)].includes(selection),
  );
}

/** The copy on the board that a redeploy brings back. */
export const goldenPath = ({ name }: BootComponent) => `${TARGET_BOOT_BACKUP_DIR}/${name}`;
