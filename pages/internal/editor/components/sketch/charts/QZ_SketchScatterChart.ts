/*
 * Derives the hand-drawn scatter chart; `chartTwinOf` redraws its shapes in ink.
 */
import { QZ_ScatterChart } from '../../charts/QZ_ScatterChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchScatterChart extends chartTwinOf(QZ_ScatterChart) {}
