import { launch } from './launch.mjs';

await launch('boot.js', 'main.js');
