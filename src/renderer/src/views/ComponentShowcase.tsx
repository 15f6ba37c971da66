/*
 * Puts the showcase pieces of the UI kit on one scrolling page. Controls, display pieces and
 * overlays each get a heading and a grid through `Pieces`, while the dialog and animation
 * showcases are placed without that frame.
 */
import type { ReactNode } from 'react';

import { AnimationShowcase } from '../components/showcase/AnimationShowcase';
import { ControlPieces } from '../components/showcase/ControlPieces';
import { DialogShowcase } from '../components/showcase/DialogShowcase';
import { DisplayPieces } from '../components/showcase/DisplayPieces';
import { OverlayPieces } from '../components/showcase/OverlayPieces';
import { useShowcaseText } from '../components/showcase/showcase-text';
import { ViewHeading } from '../components/ui/ViewHeading';

/** The UI kit, live in the chosen theme. */
export const ComponentShowcase = () => {
  const say = useShowcaseText();
  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-5xl flex-col gap-12 p-6 max-sm:p-3">
        <Pieces title={say('控件')}>
          <ControlPieces />
        </Pieces>
        <Pieces title={say('展示')}>
          <DisplayPieces />
        </Pieces>
        <Pieces title={say('浮层')}>
          <OverlayPieces />
        </Pieces>
        <DialogShowcase />
        <AnimationShowcase />
      </div>
    </div>
  );
};

/**
 * Defined below its user, which works because the constant is read only when the page renders,
 * after the module has run.
 */
const Pieces = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-4">
    <ViewHeading title={title} />
    <div className="grid gap-4 md:grid-cols-2">{children}</div>
  </section>
);
