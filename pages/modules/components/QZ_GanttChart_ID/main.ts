/*
 * Starts the Gantt page; without a signal its listeners stay for good.
 */
import { GanttBoard } from './GanttBoard.ts';

new GanttBoard().connect();
