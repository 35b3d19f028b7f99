/*
 * Creates the timeline board and starts it by calling connect once.
 */
import { TimelineBoard } from './TimelineBoard.ts';

new TimelineBoard().connect();
