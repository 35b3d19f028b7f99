import { ganttBenchmark } from './support/gantt.ts';

/** The chart has automatic size, so it is as high as all its rows. */
export default ganttBenchmark(true);
