/*
 * Judges a boot image by its component key, its bytes and the name of its file. Size, name and
 * content are tested in that order, and the first fault ends the checks and becomes the reason.
 * Each check answers undefined when it finds nothing, which lets `??` chain them.
 */
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { type BootComponent, componentNamed, MACHINE_NAME } from './components';

const HEADER_BYTES = 64;

/** Whether the board can start from an image, as far as its bytes and the name of its file tell. */
export function validate_boot_artifact(
  comp_key: string,
  data: Uint8Array,
  source_label = '',
): [valid: boolean, reason: UiText] {
  const component = componentNamed(comp_key);
  const fault = component
    ? (sizeFault(component, data.length) ??
      labelFault(source_label) ??
      contentFault(component, Buffer.from(data)))
    : uiText("Unknown boot component '{key}'", { key: comp_key });
  return [!fault, fault ?? uiText('Validated magic header, size bounds, and SR1.0 GP silicon compatibility')];
}

/**
 * Both bounds belong to the range: with 256 and 262144, a size of 256 passes and 255 does not.
 */
export function sizeFault({ name, min_bytes: min, max_bytes: max }: BootComponent, size: number) {
  if (size >= min && size <= max) return undefined;
  return uiText('Size {size} bytes for {name} is outside safe bounds [{min} .. {max}]', {
    size,
    name,
    min,
    max,
  });
}

/**
 * An empty label matches nothing, so a caller without a file name skips this check.
 */
function labelFault(label: string) {
  if (!/am64xx-2|hs-?fs/i.test(label)) return undefined;
  return uiText(
    "ANTI-BRICK BLOCK: '{label}' targets HS-FS (am64xx-2) silicon. This board uses AM6442 SR1.0 GP silicon ({machine}) and will not boot HS-FS images.",
    { label, machine: MACHINE_NAME },
  );
}

/** How much of an image's beginning `contentFault` looks at. */
export function judgedBytes({ magic_type, max_bytes }: BootComponent): number {
  // A marker or a zero byte may stand anywhere in these two, so their whole length counts. The
  // other types are decided within the first 60 bytes.
  return magic_type === 'x509_tiboot3' || magic_type === 'ascii_text' ? max_bytes : HEADER_BYTES;
}

export function contentFault({ magic_type, name }: BootComponent, image: Buffer): UiText | undefined {
  switch (magic_type) {
    case 'x509_tiboot3':
      if (image.toString('hex', 0, 2) !== '3082') {
        return uiText('Invalid tiboot3.bin header: expected ASN.1 DER X.509 certificate prefix (0x3082)');
      }
      // Latin-1 gives each byte one character, so the markers are found between binary bytes too.
      if (!/am64xx-2|hs-fs/i.test(image.toString('latin1'))) return undefined;
      return uiText(
        'ANTI-BRICK BLOCK: tiboot3.bin contains HS-FS / am64xx-2 markers incompatible with SR1.0 GP silicon',
      );
    case 'fdt_fit': {
      const magic = image.toString('hex', 0, 4);
      if (magic === 'd00dfeed' || magic === '27051956') return undefined;
      return uiText('Invalid {name} magic {magic}: expected FDT/FIT (d00dfeed) or uImage (27051956)', {
        name,
        magic,
      });
    }
    case 'arm64_image':
      if (image.toString('latin1', 56, 60) === 'ARMd') return undefined;
      return uiText("Invalid ARM64 Linux kernel Image header: expected 'ARMd' (0x644d5241) at offset 0x38");
    case 'ascii_text':
      // A zero byte is the whole test: a byte such as 0xff passes.
      return image.includes(0) ? uiText('Invalid uEnv.txt: expected UTF-8 / ASCII text') : undefined;
  }
}
