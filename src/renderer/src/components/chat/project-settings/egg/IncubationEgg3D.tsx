import { useCallback, useEffect, useRef, useState } from 'react';

import { classNames } from '../../../../lib/class-names';
import { type EggScene, type EggState, openEggScene } from './egg-scene';
import { StillEgg } from './StillEgg';

interface IncubationEgg3DProps {
  state: EggState;
  /** Changes with the set of skills; every change triggers a flash. */
  activeKey: string;
  /** How often the skills have evolved. */
  crackCount?: number;
  className?: string;
}

/** 3D egg in a nest: grey without skills, glowing while skills are incubating. */
export function IncubationEgg3D({ state, activeKey, crackCount = 0, className }: IncubationEgg3DProps) {
  const scene = useRef<EggScene>(undefined);
  const [isStill, setIsStill] = useState(false);

  const attachBox = useCallback((box: HTMLDivElement) => {
    try {
      scene.current = openEggScene(box);
    } catch {
      setIsStill(true); // fallback without WebGL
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
      ref={attachBox}
      className={classNames('hatchery-egg h-50 w-full', className)}
      data-state={state}
      aria-hidden
    >
      {isStill && <StillEgg {...{ state, crackCount }} />}
    </div>
  );
}
