export { answerRequests, connectThread, isDatabaseDamage } from './thread-requests';
export { prefetch } from './prefetch';
export { startThread } from './start-thread';
export { createPacer } from './pacer';
