import { ganttBenchmark } from './support/gantt.ts';

/** With automatic size the frame is as high as all its rows. */
export default ganttBenchmark(true);
