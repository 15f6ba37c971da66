/*
 * Loads the tool catalog and the stored list of switched-off names, draws the tools in groups, and
 * stores a new list when a switch is used. Both parts live in one state, which is undefined while
 * loading. A switch changes the screen first and the storage afterwards.
 */
import { Wrench } from 'lucide-react';
import { useEffect, useState } from 'react';

import type { ToolCatalogEntry } from '../../../shared/types/chat';
import { textList } from '../../../shared/values';
import { groupTools, sayTool } from '../components/chat/input/toolbar/group-tools';
import { TEXT } from '../components/tools/tool-texts';
import { ToolRow } from '../components/tools/ToolRow';
import { EmptyState, Spinner } from '../components/ui/EmptyState';
import { Section } from '../components/ui/Section';
import { ViewHeading } from '../components/ui/ViewHeading';
import { useLanguage } from '../lib/language';
import { reportUnsaved } from '../lib/report-unsaved';

interface Tools {
  catalog: ToolCatalogEntry[];
  /** The stored list. It may name tools that have no switch at the moment; they stay in it. */
  disabled: string[];
}

async function loadTools(): Promise<Tools> {
  // Both are needed: if either request fails, the whole load fails and the view falls back to an
  // empty catalog.
  const [catalog, disabled] = await Promise.all([
    window.api.getToolCatalog(),
    window.api.getConfig('disabledBuiltinTools'),
  ]);
  return { catalog, disabled: textList(disabled) };
}

/** Switches the agent's built-in tools on and off, for every chat, schedule and sub-agent. */
export function ToolsView() {
  const language = useLanguage();
  const text = TEXT[language];
  const [tools, setTools] = useState<Tools>();

  useEffect(() => {
    // After a failure no switch is shown: it would overwrite a list that could not be read.
    loadTools().then(setTools, () => setTools({ catalog: [], disabled: [] }));
  }, []);

  const toggle = (name: string, enable: boolean) => {
    if (!tools) return;
    // The name is taken out in either case, so switching off cannot list it twice. From ['grep',
    // 'glob', 'gone'], enabling 'glob' gives ['grep', 'gone'], and names without a switch survive.
    const others = tools.disabled.filter((other) => other !== name);
    const disabled = enable ? others : [...others, name];
    // Set before the write, so the switch reacts at once and the next click starts from this list.
    setTools({ ...tools, disabled });
    window.api.setConfig('disabledBuiltinTools', disabled).catch(reportUnsaved);
  };

  // Stays undefined while loading, which shows the spinner; an empty array shows the empty message
  // instead. The names are put into words at each render, so they follow a change of language.
  const groups =
    tools &&
    groupTools(
      tools.catalog.map((tool) => sayTool(tool, language)),
      '',
      language,
    );
  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 p-6 max-sm:p-3">
        <ViewHeading title={text.title} icon={<Wrench aria-hidden />} description={text.description} />
        {!groups && (
          <p className="flex items-center justify-center gap-2 py-16 text-sm text-muted-foreground">
            <Spinner />
            {text.loading}
          </p>
        )}
        {groups?.length === 0 && <EmptyState className="py-16" icon={<Wrench />} title={text.empty} />}
        {groups?.map(({ label, items }) => (
          <Section key={label} title={label} icon={<Wrench />}>
            <ul className="-m-2 grid gap-x-4 sm:grid-cols-2">
              {items.map((tool) => (
                <ToolRow
                  key={tool.name}
                  tool={tool}
                  toggledOff={tools?.disabled.includes(tool.name) ?? false}
                  onToggle={toggle}
                />
              ))}
            </ul>
          </Section>
        ))}
      </div>
    </div>
  );
}
