/*
 * Starting from shell 20, its child 21 joins, then 22 through the shared ttys001; 24 has no
 * terminal and 30 another one.
 */
import { expect, test } from 'vitest';
import { addMembers, readPsTable } from './endProcesses';

test('where the system names no sessions, a job that nobody holds belongs to the shell of its terminal', () => {
  const table = `
    1     0 ??
   20     1 ttys001
   21    20 ttys001
   22     1 ttys001
   23    22 ttys001
   24     1 ??
   30     1 ttys002`;
  const family = new Set([20]);
  addMembers(family, readPsTable(table));
  expect([...family]).toEqual([20, 21, 22, 23]);
});
