/*
 * Shows a button for each scenario, with an icon found by id and the label in the current
 * language, and hands the whole scenario to the caller on a click.
 */
import {
  ChartNoAxesColumn,
  Compass,
  FileText,
  Film,
  Lightbulb,
  type LucideIcon,
  Mic,
  Music,
  Palette,
  Presentation,
  Sparkles,
} from 'lucide-react';

import { useLanguage } from '../../../lib/language';
import type { Scenario } from './scenarios';

/**
 * The keys are scenario ids. Partial makes a lookup possibly undefined, so the type checker
 * insists on a fallback.
 */
export const SCENARIO_ICONS: Partial<Record<string, LucideIcon>> = {
  'image-generation': Palette,
  'audio-generation': Music,
  'podcast-generation': Mic,
  'video-generation': Film,
  'markdown-docs': FileText,
  'html-report': ChartNoAxesColumn,
  pptx: Presentation,
  'deep-research': Compass,
  brainstorm: Lightbulb,
};

interface ScenarioBarProps {
  scenarios: Scenario[];
  onSelect: (scenario: Scenario) => void;
}

/** Row of scenario buttons; scrolls horizontally where the window is too narrow. */
export function ScenarioBar({ scenarios, onSelect }: ScenarioBarProps) {
  const language = useLanguage();
  return (
    <div
      className="scenario-bar"
      onWheel={({ currentTarget, deltaY }) => {
        // The browser clamps scrollLeft at both ends, so no bounds are needed here.
        currentTarget.scrollLeft += deltaY; // most mice have no horizontal wheel
      }}
    >
      {scenarios.map((scenario) => {
        // An id without an entry, such as "of-my-own", gets Sparkles.
        const Icon = SCENARIO_ICONS[scenario.id] ?? Sparkles;
        return (
          <button key={scenario.id} type="button" onClick={() => onSelect(scenario)}>
            <Icon />
            {scenario.label[language]}
          </button>
        );
      })}
    </div>
  );
}
