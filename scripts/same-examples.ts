import { configureGlobal } from 'fast-check';

// The same random examples each time: others could fail a change that has nothing to do with them. `VITE_SEED=2 npm test` tries others.
configureGlobal({ seed: Number(import.meta.env.VITE_SEED) || 1 });
