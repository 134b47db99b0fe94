import { sha256Text } from '../../../node/digest';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonValue } from '../../../shared/settings/records';
import type { ResourceBundle } from '../../catalog/source/records';
import { refuse } from '../../refusal';

/** The digest of a downloaded text. Refuses one that differs from what the server said; one without is unverified. */
export function checkDigest(what: string, text: string, expected: JsonValue | undefined) {
  const sha256 = sha256Text(text);
  const wanted = trimmed(expected).toLowerCase();
  if (wanted && wanted !== sha256) {
    refuse(`${what} SHA-256 verification failed: expected ${wanted}, got ${sha256}.`, {
      status: 502,
      error_code: 'sha256_mismatch',
    });
  }
  return { sha256, sha256_verified: wanted !== '' };
}

/** Whether the bundle and each of its files came with a digest; storing the bundle compares them. */
export function skillBundleFullyDigested(bundle: ResourceBundle): boolean {
  const files = Array.isArray(bundle.files) ? bundle.files : [];
  const digested = files.every((file) => isJsonObject(file) && trimmed(file.sha256) !== '');
  return trimmed(bundle.sha256) !== '' && files.length > 0 && digested;
}
