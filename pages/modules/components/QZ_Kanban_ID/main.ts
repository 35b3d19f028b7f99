/*
 * Creates the kanban board and connects it when the module loads.
 */
import { KanbanBoard } from './KanbanBoard.ts';

new KanbanBoard().connect();
