/*
 * Runs the shared Gantt benchmark with the automatic size switched off.
 */
import { ganttBenchmark } from './support/gantt.ts';

export default ganttBenchmark(false);
