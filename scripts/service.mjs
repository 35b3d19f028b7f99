import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

await import(pathToFileURL(join(await setUp(), 'node', 'service.js')).href);
