import { ganttBenchmark } from './support/gantt.ts';

/** With automatic size the chart is as high as all its rows. */
export default ganttBenchmark(true);
