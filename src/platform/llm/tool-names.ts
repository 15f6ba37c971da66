import { createHash } from 'node:crypto';

import type { ToolDeclaration } from './model';

const MAX_LENGTH = 64;

/** A tool's name as endpoints accept it: at most 64 letters, digits, "_" and "-". */
export function wireToolName(name: string): string {
  const plain = name.replace(/[^\w-]/g, '_') || 'unnamed';
  if (plain.length <= MAX_LENGTH) return plain;
  const mark = createHash('sha256').update(name).digest('hex').slice(0, 8);
  return `${plain.slice(0, MAX_LENGTH - 9)}_${mark}`;
}

/** The original name of a tool that a model calls by its wire name. */
export function toolNameOf(wireName: string, tools: ToolDeclaration[] = []): string {
  return tools.find((tool) => wireToolName(tool.name) === wireName)?.name ?? wireName;
}

/** Removes duplicate tool names, which endpoints reject; the first tool with a name wins. */
export function toWireTools(tools: ToolDeclaration[], describesNoParameters = true): object[] {
  const wire = new Map<string, object>();
  for (const { name, description, parameters } of tools) {
    const wireName = wireToolName(name);
    if (wire.has(wireName)) continue;
    // Strict endpoints reject the whole request when the schema has no type or no properties.
    const schema = { type: 'object', properties: {}, ...parameters };
    const isLeftOut = !describesNoParameters && Object.keys(schema.properties).length === 0;
    const declared = { name: wireName, description, parameters: isLeftOut ? undefined : schema };
    wire.set(wireName, { type: 'function', function: declared });
  }
  return [...wire.values()];
}
