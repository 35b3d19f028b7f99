/*
 * Derives the hand-drawn radar chart; `chartTwinOf` redraws its shapes in ink.
 */
import { QZ_RadarChart } from '../../charts/QZ_RadarChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchRadarChart extends chartTwinOf(QZ_RadarChart) {}
