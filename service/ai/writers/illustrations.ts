import { illustrations } from '../forms/illustrations.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({ asked: ['genillustrations'], answers: illustrations, reply: (answer) => answer });
