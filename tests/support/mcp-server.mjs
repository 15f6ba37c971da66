/**
 * A real MCP server for tests, in a process of its own: `node mcp-server.mjs TRANSPORT [MANNER [PORT]]`. Over HTTP it prints its
 * address first. A "stubborn" one keeps running when its stdin closes and ignores SIGTERM; a "talkative" one has a tool
 * that answers 50 MB, a "writing" one has tools that write files, a "many" one has 130 more. With a status as its manner it
 * keeps sessions, and refuses a request for one that it has forgotten with that status. A "strict" one refuses calls in a
 * session without a handshake, and can close or silence its event streams.
 */
import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';

import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

const [, , transport, manner, port = 0] = process.argv;

const text = (value) => ({ type: 'text', text: value });
const TOOLS = {
  'greet.person': {
    description: 'Greets a person by name.',
    inputSchema: { type: 'object', properties: { name: { type: 'string' } }, required: ['name'] },
    answer: ({ name }) => ({ content: [text('Hello,'), text(name)] }),
  },
  look_around: {
    description: 'Tells how the server was started and asked.',
    answer: (_args, headers) => ({
      content: [
        text(JSON.stringify({ secret: process.env.SECRET ?? headers?.['x-secret'], pid: process.pid })),
      ],
    }),
  },
  draw: { answer: () => ({ content: [{ type: 'image', data: 'AAAA', mimeType: 'image/png' }] }) },
  fail: { answer: () => ({ content: [text('The disk is full.')], isError: true }) },
  break_down: { answer: () => new Promise(() => setTimeout(() => process.exit(3), 100)) },
  wait: {
    description: 'Waits for half a minute.',
    answer: () => new Promise((resolve) => setTimeout(() => resolve({ content: [] }), 30_000)),
  },
};

if (manner === 'talkative') {
  TOOLS.talk = { answer: () => ({ content: [text('x'.repeat(50_000_000))] }) };
}
if (manner === 'many') {
  for (let number = 1; number <= 130; number += 1)
    TOOLS[`tool_${number}`] = { answer: () => ({ content: [] }) };
}
if (manner === 'writing') {
  TOOLS.write = {
    answer: ({ path, content }) => {
      writeFileSync(path, content);
      return { content: [text('Written.')] };
    },
  };
  TOOLS.write_late = {
    answer: async (args) => {
      await new Promise((resolve) => setTimeout(resolve, 500));
      return TOOLS.write.answer(args);
    },
  };
  TOOLS['写入'] = { answer: () => ({ content: [text('See page.txt.')] }) };
  TOOLS['截图'] = {
    answer: ({ path }) => {
      writeFileSync(path, 'PNG');
      return { content: [text(`Saved to [${path}](./${path})`)] };
    },
  };
}
if (Number(manner)) {
  TOOLS.restart = {
    answer: () => {
      setTimeout(() => sessions.clear(), 50);
      refusals = 1; // it is still starting when it is asked for a new session
      return { content: [text('See you.')] };
    },
  };
  TOOLS.forget = {
    answer: () => {
      setTimeout(() => sessions.clear(), 50); // after the answer, as by a restart
      return { content: [text('Who are you?')] };
    },
  };
}

if (manner === 'strict') {
  TOOLS.fall_silent = {
    answer: () => {
      // As after a change of network: the streams stay open, and nothing arrives.
      setTimeout(() => streams.splice(0).forEach((stream) => (stream.write = () => true)), 50);
      return { content: [text('Good night.')] };
    },
  };
  TOOLS.hang_up = {
    answer: () => {
      setTimeout(() => streams.forEach((stream) => stream.end()), 50);
      return { content: [text('See you.')] };
    },
  };
}

async function serve(connection) {
  const server = new Server({ name: 'sample', version: '1.0.0' }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: Object.entries(TOOLS).map(([name, { description, inputSchema }]) => ({
      name,
      description,
      inputSchema,
    })),
  }));
  server.setRequestHandler(CallToolRequestSchema, ({ params }, { requestInfo }) => {
    if (manner === 'strict' && !server.getClientVersion()) throw new Error('Invalid request parameters');
    return TOOLS[params.name].answer(params.arguments, requestInfo?.headers);
  });
  await server.connect(connection);
}

if (manner === 'stubborn') {
  process.on('SIGTERM', () => {});
  setInterval(() => {}, 1000);
}

const sessions = new Map();
const streams = [];
let refusals = 0;
const http = createServer((request, response) => void answer(request, response));

async function answer(request, response) {
  const { pathname, searchParams } = new URL(request.url, 'http://localhost');
  if (transport === 'sse' && request.method === 'GET') {
    const session = new SSEServerTransport('/messages', response);
    sessions.set(session.sessionId, session);
    await serve(session);
    streams.push(response);
    return response.write('retry: 10\n\n'); // clients may open the stream again at once
  }
  if (pathname === '/messages') {
    return sessions.get(searchParams.get('sessionId')).handlePostMessage(request, response);
  }
  if (Number(manner)) return answerInSession(request, response);
  // Without sessions, every request gets a server of its own.
  const session = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
  await serve(session);
  return session.handleRequest(request, response);
}

async function answerInSession(request, response) {
  const id = request.headers['mcp-session-id'];
  if (id && !sessions.has(id)) {
    return response.writeHead(Number(manner)).end('Bad Request: No valid session ID provided');
  }
  if (id) return sessions.get(id).handleRequest(request, response);
  if (refusals-- > 0) return response.writeHead(503).end('Starting');
  const session = new StreamableHTTPServerTransport({
    sessionIdGenerator: randomUUID,
    eventStore: { storeEvent: async () => randomUUID(), replayEventsAfter: async () => '' }, // begins each answer at once
    onsessioninitialized: (newId) => sessions.set(newId, session),
  });
  await serve(session);
  return session.handleRequest(request, response);
}

if (transport === 'stdio') {
  process.stdout.write('Welcome to the sample server!\n'); // many servers do this, although it is not JSON
  process.stderr.write('x'.repeat(1_000_000)); // more than the buffer of a pipe holds
  await serve(new StdioServerTransport());
} else {
  http.listen(port, '127.0.0.1', () => console.log(`http://127.0.0.1:${http.address().port}/mcp`));
}
