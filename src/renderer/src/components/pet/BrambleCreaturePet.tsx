import { useEffect, useRef } from 'react';

import film from '../../../../../resources/bramble-creature-idle.webm';
import { useText } from '../../lib/language';
import { prefersReducedMotion } from '../../lib/prefers-reduced-motion';

const NAME = { en: 'Bramble creature desktop pet', zh: '桌面伴侣阿棘' };
const PLAY_EVERY_MS = 120_000;

/**
 * The pet itself. Its film ends as it begins and does not loop, because whatever moves without end costs a tenth of a
 * processor core: it plays when the pet appears, when the pointer comes to it, and else every two minutes.
 */
export function BrambleCreaturePet() {
  const name = useText(NAME);
  const video = useRef<HTMLVideoElement>(null);
  const play = () => {
    if (!prefersReducedMotion()) video.current?.play().catch(() => {}); // a film that plays already goes on
  };
  useEffect(() => {
    play();
    const timer = setInterval(play, PLAY_EVERY_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <video
      ref={video}
      src={film}
      className="pet-film"
      aria-label={name}
      muted
      playsInline
      preload="auto"
      draggable={false}
      disablePictureInPicture
      onPointerEnter={play}
    />
  );
}
