import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getDashboardProjectLinks, githubRepositoryUrl, openDashboardGitHubLink } from './githubLinks';

const SHOP = 'https://github.com/Acme/shop';

/**
 * HTTPS and SSH forms lead to the same page, without `.git` or a closing slash. Lookalike hosts, a
 * user name in an HTTPS address and deeper paths give nothing.
 */
const REMOTES = [
  ['https://github.com/Acme/shop.git', SHOP],
  ['git@github.com:Acme/shop.GIT', SHOP],
  ['ssh://git@github.com/Acme/shop/', SHOP],
  ['ssh://git@ssh.github.com:443/Acme/shop', SHOP],
  ['https://github.com.evil.example/Acme/shop', undefined],
  ['https://githubxcom/Acme/shop', undefined],
  ['https://user@github.com/Acme/shop', undefined],
  ['https://github.com/-acme/shop', undefined],
  ['https://github.com/Acme/..', undefined],
  ['https://github.com/Acme/shop/tree', undefined],
] as const;

test.each(REMOTES)('%s is %s', (remote, url) => {
  expect(githubRepositoryUrl(remote)).toBe(url);
});

/**
 * `origin` wins if it is on GitHub. Otherwise the remaining GitHub remotes must agree, letter case
 * aside; two different repositories give no link.
 */
const PROJECTS = [
  [{ origin: 'git@github.com:Acme/shop.git', fork: 'https://github.com/else/shop' }, SHOP],
  [{ origin: 'https://example.com/a/b', one: SHOP, two: SHOP.toLowerCase() }, SHOP.toLowerCase()],
  [{ one: SHOP, two: 'https://github.com/else/shop' }, undefined],
  [{}, undefined],
] as const;

test.each(PROJECTS)('a project with the remotes %j', async (remotes, url) => {
  const folder = mkdtempSync(join(tmpdir(), 'remotes-'));
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder });
  git('init', '-q');
  for (const [name, address] of Object.entries(remotes)) git('remote', 'add', name, address);
  // Stays undefined for a project without a usable remote, where no links object is expected at
  // all.
  const links = url && { pulls: `${url}/pulls`, issues: `${url}/issues` };
  expect(await getDashboardProjectLinks(folder)).toEqual(links);
  rmSync(folder, { recursive: true });
});

test('only pages of pull requests and issues are opened', async () => {
  const opened: string[] = [];
  // Resolving to undefined means that the page was opened. A string such as 'No browser' is a
  // failure, as the last check shows.
  const open = async (url: string) => void opened.push(url);
  const good = [`${SHOP}/pulls`, `${SHOP}/issues`, `${SHOP}/pull/12`];
  // The address must match as a whole, so a query, a deeper page or a leading character spoils it.
  // The number stands for a caller that ignores the type.
  const bad = [SHOP, `${SHOP}/pull/12/files`, `${SHOP}/pulls?q=1`, `x${SHOP}/pulls`, 'file:///etc/passwd', 7];
  const answers = await Promise.all([...good, ...bad].map((url) => openDashboardGitHubLink(url, open)));
  expect(answers.map(({ ok }) => ok)).toEqual([...good.map(() => true), ...bad.map(() => false)]);
  expect(opened).toEqual(good);
  expect(await openDashboardGitHubLink(good[0], async () => 'No browser')).toEqual({ ok: false });
});
