import { answerOf, modelOf, simulation } from '#contract/ai/simulation.ts';
import { findPoints } from '#contract/powerups/simulator.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_DataSimulator_ID'],
  answers: simulation,
  reply: (answer, { present }) => ({ generatedsimulation: JSON.stringify(modelOf(answer, present)) }),
  async finish({ generatedsimulation }) {
    // Agents have this kind in the main process, without the world.
    const { searchPlaces } = await import('../../stock/world/search-places.ts');
    const model = JSON.parse(String(generatedsimulation));
    await findPoints(model, (name) => searchPlaces(name, 1));
    return { generatedsimulation: JSON.stringify(model) };
  },
  changes: { as: 'whole', read: answerOf },
});
