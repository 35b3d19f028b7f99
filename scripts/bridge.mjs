#!/usr/bin/env node
import { launch } from './launch.mjs';

// Top-level await lets a failed launch end the process with an error.
await launch('bridge.js');
