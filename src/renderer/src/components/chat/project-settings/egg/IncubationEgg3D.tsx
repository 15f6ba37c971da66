import { useCallback, useEffect, useRef, useState } from 'react';

import { classNames } from '../../../../lib/class-names';
import { type EggScene, type EggState, openEggScene } from './egg-scene';
import { StillEgg } from './StillEgg';

interface IncubationEgg3DProps {
  state: EggState;
  /** Another text for another set of skills: each change makes the egg flash. */
  activeKey: string;
  /** How often the skills have evolved. */
  crackCount?: number;
  className?: string;
}

/** An egg in its nest: grey while nothing grows in it, glowing while something does. */
export function IncubationEgg3D({ state, activeKey, crackCount = 0, className }: IncubationEgg3DProps) {
  const scene = useRef<EggScene>(undefined);
  const [isStill, setIsStill] = useState(false);

  const takeBox = useCallback((box: HTMLDivElement) => {
    try {
      scene.current = openEggScene(box);
    } catch {
      setIsStill(true); // no 3D on this machine
    }
    return () => {
      scene.current?.close();
      scene.current = undefined;
    };
  }, []);
  useEffect(() => scene.current?.showState(state), [state, activeKey]);
  useEffect(() => scene.current?.showCracks(crackCount), [crackCount]);

  return (
    <div
      ref={takeBox}
      className={classNames('hatchery-egg h-50 w-full', className)}
      data-state={state}
      aria-hidden
    >
      {isStill && <StillEgg {...{ state, crackCount }} />}
    </div>
  );
}
