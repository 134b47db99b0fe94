/*
 * Builds boot images in memory and runs validate_boot_artifact on them. Each row gives a component
 * key, a piece of the expected reason, the bytes and a file name, and the verdict must be true
 * exactly where that piece is 'Validated'.
 */
import { expect, test } from 'vitest';
import { validate_boot_artifact } from './validation';

/**
 * The filler 'x' is byte 0x78, so an image with an empty start has the magic 78787878. The end
 * text is written flush with the last byte.
 */
function image(size: number, start: string, end = ''): Buffer {
  const bytes = Buffer.alloc(size, 'x');
  bytes.write(start, 'latin1');
  bytes.write(end, size - end.length, 'latin1');
  return bytes;
}

const FIT = '\xd0\x0d\xfe\xed';
const CERTIFICATE = '\x30\x82';

// 'ARMd'.padStart(60) puts the kernel's magic at bytes 56 to 59, while plain 'ARMd' lands at byte
// 0 and fails.
test.each([
  ['dtbo-pcie', 'Validated', image(256, FIT), ''],
  ['dtbo-pcie', 'Validated', image(262_144, '\x27\x05\x19\x56'), ''],
  ['dtbo-pcie', 'Size 255 bytes', image(255, FIT), ''],
  ['dtbo-pcie', 'outside safe bounds [256 .. 262144]', image(262_145, FIT), ''],
  ['dtb', 'magic 78787878', image(4096, ''), ''],
  ['dtb', "'AM64XX-2.dtb' targets HS-FS", image(4096, FIT), 'AM64XX-2.dtb'],
  ['tiboot3', 'Validated', image(100_000, CERTIFICATE), 'tiboot3-gp.bin'],
  ['tiboot3', 'Invalid tiboot3.bin header', image(100_000, FIT), ''],
  ['tiboot3', 'contains HS-FS', image(100_000, CERTIFICATE, 'Hs-Fs'), ''],
  ['kernel', 'Validated', image(4_000_000, 'ARMd'.padStart(60)), ''],
  ['kernel', "expected 'ARMd'", image(4_000_000, 'ARMd'), ''],
  ['uenv', 'Validated', image(16, '\xff'), ''],
  ['uenv', 'Invalid uEnv.txt', image(1000, '', '\0'), ''],
  ['constructor', 'Unknown boot component', image(1000, ''), ''],
])('%s: %s', (key, reason, data, label) => {
  const [isValid, text] = validate_boot_artifact(key, data, label);
  expect(String(text)).toContain(reason);
  expect(isValid).toBe(reason === 'Validated');
});
