declare module '*?script' {
  /** Text that declares `script`, an object with the exports of the module. */
  const source: string;
  export default source;
}
