export { answerRequests, connectThread, type ThreadError } from './thread-requests';
export { prefetch } from './prefetch';
