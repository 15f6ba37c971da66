/*
 * Draws the numbered trail of the wizard's last three steps. It keeps no state: everything follows
 * from the place of the current step in the list.
 */
import { Check } from 'lucide-react';

import { classNames } from '../../lib/class-names';
import { useLanguage } from '../../lib/language';

/**
 * The order here is the order on screen. The label keys must equal the language codes, because
 * `step[language]` reads them directly.
 */
const STEPS = [
  { id: 'service', en: 'Service', zh: '服务' },
  { id: 'model', en: 'Model', zh: '模型' },
  { id: 'done', en: 'Done', zh: '完成' },
] as const;

interface StepIndicatorProps {
  current: (typeof STEPS)[number]['id'];
}

export function StepIndicator({ current }: StepIndicatorProps) {
  const language = useLanguage();
  // Places count from 0. For 'model' this is 1: the first step shows a check, the second is filled
  // and shows 2, the third is muted and shows 3. The line before a step is coloured once that step
  // is reached.
  const currentPlace = STEPS.findIndex(({ id }) => id === current);
  return (
    <ol className="flex items-center justify-center gap-2 text-sm">
      {STEPS.map((step, place) => (
        <li
          key={step.id}
          aria-current={place === currentPlace ? 'step' : undefined}
          className="flex items-center gap-2"
        >
          {place > 0 && (
            <span
              className={classNames(
                'h-px w-6 transition-colors duration-slow sm:w-10',
                place <= currentPlace ? 'bg-primary' : 'bg-border-strong',
              )}
            />
          )}
          <span
            className={classNames(
              'grid size-6 place-items-center rounded-full text-xs font-semibold transition-colors duration-slow',
              place <= currentPlace
                ? 'bg-primary text-primary-foreground'
                : 'bg-secondary text-muted-foreground',
            )}
          >
            {place < currentPlace ? <Check className="size-3.5" strokeWidth={3} /> : place + 1}
          </span>
          <span className={place === currentPlace ? 'font-semibold' : 'text-muted-foreground'}>
            {step[language]}
          </span>
        </li>
      ))}
    </ol>
  );
}
