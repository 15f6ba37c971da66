import { writeSync } from 'node:fs';

import { importTypeScript } from '../import-typescript.mjs';

const [file] = process.argv.slice(2);
const { default: measure } = await importTypeScript(file);
writeSync(3, JSON.stringify(await measure()));
process.exit(); // an open browser or worker must not keep this process alive
