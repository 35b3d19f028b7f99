export { Consumer } from './Consumer.ts';
export { Producer } from './Producer.ts';
export { Transport } from './Transport.ts';
