import { type FormEvent, useEffect, useRef, useState } from 'react';

import type { McpTransport } from '../../../../../shared/types/mcp';
import { useLanguage } from '../../../lib/language';
import { showInFull } from '../../../lib/show-in-full';
import { Button } from '../../ui/Button';
import { Checkbox } from '../../ui/Checkbox';
import { Input, Textarea } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { SegmentedControl } from '../../ui/SegmentedControl';
import type { ServerFields } from './server-fields';

const TRANSPORTS: { value: McpTransport; label: string }[] = [
  { value: 'stdio', label: '本地进程 (stdio)' },
  { value: 'sse', label: 'SSE' },
  { value: 'http', label: 'HTTP' },
];

const NAME_RULE = {
  en: 'Only letters, digits, "-" and "_".',
  zh: '仅允许字母、数字、横线和下划线。',
};

interface ServerFormProps {
  fields: ServerFields;
  /** Undefined for a new server. */
  stored: ServerFields | undefined;
  onType: (changed: Partial<ServerFields>) => void;
  onSave: () => Promise<void>;
  onCancel: () => void;
}

export function ServerForm({ fields, stored, onType, onSave, onCancel }: ServerFormProps) {
  const language = useLanguage();
  const form = useRef<HTMLFormElement>(null);
  const [isSaving, setIsSaving] = useState(false);

  useEffect(() => {
    const first = form.current?.querySelector<HTMLInputElement>('input:enabled');
    first?.focus({ preventScroll: true });
    showInFull(form.current);
  }, []);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setIsSaving(true);
    await onSave();
    setIsSaving(false);
  };

  return (
    <form
      ref={form}
      onSubmit={(event) => void submit(event)}
      spellCheck={false}
      autoComplete="off"
      className="flex scroll-mt-14 scroll-mb-4 flex-col gap-4"
    >
      <FormRow label="服务器名称" description="唯一标识，仅允许字母、数字、横线和下划线">
        <Input
          required
          pattern="[a-zA-Z0-9_\-]+"
          disabled={stored !== undefined}
          value={fields.name}
          placeholder="例如: github"
          // In place of the browser's "Please match the requested format", until the next key.
          onInvalid={({ currentTarget }) => currentTarget.setCustomValidity(NAME_RULE[language])}
          onChange={({ target }) => {
            target.setCustomValidity('');
            onType({ name: target.value });
          }}
        />
      </FormRow>
      <FormRow label="传输类型">
        <SegmentedControl
          value={fields.transport}
          options={TRANSPORTS}
          onChange={(transport) => onType({ transport })}
        />
      </FormRow>
      {fields.transport === 'stdio' ? (
        <>
          <FormRow label="命令" description="要执行的可执行文件">
            <Input
              required
              pattern=".*\S.*"
              className="font-mono"
              stored={stored?.command}
              value={fields.command}
              placeholder="例如: npx"
              onChange={({ target }) => onType({ command: target.value })}
            />
          </FormRow>
          <FormRow label="参数" description="空格分隔的命令行参数，含空格的参数请加引号">
            <Input
              className="font-mono"
              stored={stored?.args}
              value={fields.args}
              placeholder="例如: -y @modelcontextprotocol/server-github"
              onChange={({ target }) => onType({ args: target.value })}
            />
          </FormRow>
          <FormRow label="环境变量" description="每行一个 KEY=VALUE">
            <Textarea
              rows={3}
              className="resize-y font-mono"
              stored={stored?.env}
              value={fields.env}
              placeholder={'API_KEY=your-key\nLOG_LEVEL=info'}
              onChange={({ target }) => onType({ env: target.value })}
            />
          </FormRow>
        </>
      ) : (
        <>
          <FormRow label="URL" description="MCP 服务器地址">
            <Input
              required
              type="url"
              className="font-mono"
              stored={stored?.url}
              value={fields.url}
              placeholder="https://example.com/mcp"
              onChange={({ target }) => onType({ url: target.value })}
            />
          </FormRow>
          <FormRow label="请求头" description="每行一个 Key: Value">
            <Textarea
              rows={2}
              className="resize-y font-mono"
              stored={stored?.headers}
              value={fields.headers}
              placeholder="Authorization: Bearer your-token"
              onChange={({ target }) => onType({ headers: target.value })}
            />
          </FormRow>
        </>
      )}
      <Checkbox checked={fields.enabled} onCheckedChange={(enabled) => onType({ enabled })}>
        启用此服务器
      </Checkbox>
      <div className="flex justify-end gap-2">
        <Button variant="outline" onClick={onCancel}>
          取消
        </Button>
        <Button type="submit" busy={isSaving} disabled={fields.name.trim() === ''}>
          {stored ? '保存' : '添加'}
        </Button>
      </div>
    </form>
  );
}
