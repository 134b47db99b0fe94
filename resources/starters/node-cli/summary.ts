#!/usr/bin/env node
import { readFileSync } from 'node:fs';

const file = process.argv[2] ?? 'sample.json';
const content: unknown = JSON.parse(readFileSync(file, 'utf8'));
// Any other JSON value stops here, before the count: [1, 2] gives {"records":2}, an empty array 0.
if (!Array.isArray(content)) throw new Error('Expected a JSON array');
console.log(JSON.stringify({ records: content.length }));
