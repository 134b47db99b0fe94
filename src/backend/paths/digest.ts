export { sha256_file, sha256Text } from '../../node/digest';
