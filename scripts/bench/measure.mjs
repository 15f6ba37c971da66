import { writeSync } from 'node:fs';

import { importTypeScript } from '../import-typescript.mjs';

const [file] = process.argv.slice(2);
const { default: measure } = await importTypeScript(file);
writeSync(3, JSON.stringify(await measure()));
process.exit(); // a browser or a worker that lingers must not hold up the next measurement
