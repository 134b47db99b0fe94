export { isJsonObject, textList, trimmed, word } from '../shared/jsonValues';
