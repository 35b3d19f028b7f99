import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

// The application runs in this very process: a second one would cost a moment at each start.
await import(pathToFileURL(join(await setUp(), 'node', 'boot.js')).href);
