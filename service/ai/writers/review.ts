import { review } from '#contract/ai/review.ts';
import { toolWriter } from '../writer.ts';

/** Reviews a picture of the screen. */
export default toolWriter({ asked: ['genreview'], answers: review, reply: (answer) => ({ generatedreview: JSON.stringify(answer) }) });
