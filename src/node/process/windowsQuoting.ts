export function quoteWin32Arg(argument: string): string {
  if (/^[^\s"\\]+$/.test(argument)) return argument;
  return `"${doubleBackslashesBeforeQuotes(argument).replaceAll('"', '\\"')}"`;
}

export function quoteCmdExeToken(token: string): string {
  if (/[\r\n]/.test(token)) throw new Error('A line break cannot be passed to a .cmd or .bat file.');
  if (/^[^\s"&|<>^()%!]+$/.test(token)) return token;
  // Quotes do not keep %NAME% from expanding; an empty expansion right behind each percent sign does.
  return `"${doubleBackslashesBeforeQuotes(token).replaceAll('"', '""').replaceAll('%', '%%cd:~,%')}"`;
}

/** The closing quote, which is still to come, is one of them. */
function doubleBackslashesBeforeQuotes(text: string): string {
  return text.replace(/\\+(?="|$)/g, '$&$&');
}
