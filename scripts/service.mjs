/*
 * Launches service.js by itself, with no second program after it.
 */
import { launch } from './launch.mjs';

await launch('service.js');
