import { randomBytes } from 'node:crypto';

const CARD = '/run/media/mmcblk1p1';
const FIT = Buffer.from('d00dfeed', 'hex');
const OVERLAYS = {
  'dtbo-pcie': 'k3-am64-phyboard-electra-rdk-pcie-usb2.dtbo',
  'dtbo-uart3': 'k3-am64-phyboard-electra-x27-uart3-spi1.dtbo',
};

/** @type {Record<string, { path: string, size: number, header: Buffer, mirror?: string }>} */
export const BOOT_IMAGES = {
  tiboot3: { path: `${CARD}/tiboot3.bin`, size: 100_000, header: Buffer.from('3082', 'hex') },
  tispl: { path: `${CARD}/tispl.bin`, size: 100_000, header: FIT },
  'u-boot': { path: `${CARD}/u-boot.img`, size: 200_000, header: FIT },
  uenv: { path: `${CARD}/uEnv.txt`, size: 64, header: Buffer.from('overlays=') },
  kernel: { path: '/boot/Image-5.10.120', size: 4_000_000, header: Buffer.from('ARMd'.padStart(60)) },
  dtb: { path: '/boot/k3-am642-phyboard-electra-rdk.dtb', size: 50_000, header: FIT },
  ...Object.fromEntries(
    Object.entries(OVERLAYS).map(([key, name]) => [
      key,
      { path: `/boot/${name}`, size: 20_000, header: FIT, mirror: `${CARD}/${name}` },
    ]),
  ),
};

/** Small disks for the images, which a test can fill. */
export const BOOT_DISKS = { '/boot': '20m', [CARD]: '2m' };

/** An image that passes for the component, and is like no other. @param {string} key */
export function newBootImage(key) {
  const { size, header } = BOOT_IMAGES[key];
  const image = Buffer.from(randomBytes(size / 2).toString('hex'));
  header.copy(image);
  return image;
}

/** Gives a board all its images, and answers them by component. @param {import('./boardBox.mjs').BoardBox} box */
export function installBootImages(box) {
  const images = Object.entries(BOOT_IMAGES).map(([key, { path, mirror }]) => {
    const image = newBootImage(key);
    for (const place of mirror ? [path, mirror] : [path]) box.write(place, image);
    return /** @type {const} */ ([key, image]);
  });
  return Object.fromEntries(images);
}
