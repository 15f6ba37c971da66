import { createHash } from 'node:crypto';

import type { ToolDeclaration } from './model';

const MAX_LENGTH = 64;

/** The name under which an endpoint knows a tool: at most 64 letters, digits, "_" and "-", or it refuses the request. */
export function wireToolName(name: string): string {
  const plain = name.replace(/[^\w-]/g, '_') || 'unnamed';
  if (plain.length <= MAX_LENGTH) return plain;
  const mark = createHash('sha256').update(name).digest('hex').slice(0, 8);
  return `${plain.slice(0, MAX_LENGTH - 9)}_${mark}`;
}

/** The tool that a model means by the name it was given. */
export function toolNameOf(wireName: string, tools: ToolDeclaration[] = []): string {
  return tools.find((tool) => wireToolName(tool.name) === wireName)?.name ?? wireName;
}

/** Of several tools with one name the first stands, as an endpoint refuses a name that comes twice. */
export function toWireTools(tools: ToolDeclaration[]): object[] {
  const wire = new Map<string, object>();
  for (const { name, description, parameters } of tools) {
    const wireName = wireToolName(name);
    if (wire.has(wireName)) continue;
    wire.set(wireName, { type: 'function', function: { name: wireName, description, parameters } });
  }
  return [...wire.values()];
}
