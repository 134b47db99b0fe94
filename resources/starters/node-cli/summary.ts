#!/usr/bin/env node
import fs = require('node:fs');

const file = process.argv[2] ?? 'sample.json';
const content: unknown = JSON.parse(fs.readFileSync(file, 'utf8'));
if (!Array.isArray(content)) throw new Error('Expected a JSON array');
console.log(JSON.stringify({ records: content.length }));
