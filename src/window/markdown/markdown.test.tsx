/*
 * Renders markdown to static markup and compares it: first blocks and inline marks, then the start
 * numbers of ordered lists.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { GuideMarkdownText } from './GuideMarkdownText';

/**
 * Cuts the outer div away, so that the expectations hold the blocks alone.
 */
const shown = (text: string) =>
  renderToStaticMarkup(<GuideMarkdownText text={text} />).replace(/^<div[^>]*>|<\/div>$/g, '');

test.each([
  ['', ''],
  ['Run `ls` and **look**\r\nthere', '<p>Run <code>ls</code> and <b>look</b><br/>there</p>'],
  ['**the `ls` tool** and `**`', '<p><b>the `ls` tool</b> and <code>**</code></p>'],
  ['# 2 * 3 * 4 `` <i>[a](b)', '<p># 2 * 3 * 4 `` &lt;i&gt;[a](b)</p>'],
  [
    'So:\n- a\n  * **b**\n1. c',
    '<p>So:</p><ul><li>a</li><li><b>b</b></li></ul><ol start="1"><li>c</li></ol>',
  ],
  ['a\n ```sh\n- **b**\n\n```\nc\n```\nd', '<p>a</p><pre>- **b**\n</pre><p>c</p><pre>d</pre>'],
])('%j is shown as %j', (text, markup) => {
  expect(shown(text)).toBe(markup);
});

// In the second text 3 does not follow 0, so the list starts at 1 and counts to 2; 8 does not
// follow 2 either.
test.each([
  ['1. a\n\n2. b\n```\nx\n```\n3. c\n4. d\n  - e\nSo.\n5. f', [1, 2, 3, 5]],
  ['3. a\n7. b\n\n8. c', [1, 1]],
  ['1. a\n2. b\n\nOr:\n1. c\n\n2. d', [1, 1, 2]],
])('the lists of %j start at %j', (text, starts) => {
  expect([...shown(text).matchAll(/start="(\d+)"/g)].map(([, start]) => Number(start))).toEqual(starts);
});
