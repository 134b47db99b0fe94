export { sha256_file, sha256Large, sha256Text } from '../../node/digest';
