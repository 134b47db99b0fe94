import { expect, onTestFinished, test } from 'vitest';
import { TestRepository } from '../../git/testRepository';
import { buildAgentCommand } from './agentCommand';
import { programStart } from './windowsProgram';

const ISSUE = 'x" & calc & "y %PATH%';

test.each([
  ['a program', { 'codex.exe': '' }, 'codex '],
  ['a script of PowerShell, beside which a batch file lies', { 'codex.ps1': '', 'codex.cmd': '' }, 'codex '],
  [
    'the application’s batch file',
    { 'codex.cmd': '@echo off\r\n"C:\\node.exe" "C:\\cli.js" %*\r\n' },
    `& 'C:\\node.exe' 'C:\\cli.js' `,
  ],
  [
    'npm’s batch file',
    { 'codex.cmd': '"%_prog%"  "%dp0%\\lib\\codex.js" %*\r\n' },
    `& 'node' '@/lib/codex.js' `,
  ],
  ['any other batch file', { 'codex.cmd': 'call elsewhere %*' }, undefined],
])('the first prompt reaches %s as a text, and never the command interpreter', (_, files, start) => {
  const tools = new TestRepository();
  onTestFinished(() => tools.remove());
  for (const [name, text] of Object.entries(files)) tools.write(name, text);
  const command = buildAgentCommand(
    { id: 'a', title: '', agentType: 'codex', autoStartAgent: true, initialPrompt: ISSUE },
    () => {},
    { platform: 'win32', start: (program) => programStart(program, tools.root, 'win32') },
  );
  // Each inner double quote gains a backslash, and single quotes enclose the whole.
  const prompt = `'x\\" & calc & \\"y %PATH%'`;
  // Where the batch file cannot be bypassed, the prompt is only printed and codex starts without
  // it.
  expect(command?.replaceAll(tools.root, '@')).toBe(
    start === undefined ? `Write-Host ${prompt}; codex` : `${start}${prompt}`,
  );
});
