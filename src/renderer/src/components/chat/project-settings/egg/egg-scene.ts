import { animate, createTimeline, type Timeline, utils } from 'animejs';
import {
  AdditiveBlending,
  AmbientLight,
  DirectionalLight,
  Group,
  LatheGeometry,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  PointLight,
  Scene,
  TorusGeometry,
  Vector2,
  WebGLRenderer,
} from 'three';

import { makeNest } from './nest';
import { reliefOf } from './relief';
import { getResolvedColor } from './resolved-color';
import { makeShellTextures } from './shell-textures';

export type EggState = 'incubating' | 'empty';
export type EggScene = ReturnType<typeof openEggScene>;

const BASE_SCALE = 1;
/** Profile curve of the egg, from the blunt end in the nest up to the pointed one. */
const EGG_PROFILE = Array.from({ length: 41 }, (_, index) => {
  const angle = (Math.PI * index) / 40;
  const width = 0.72 * Math.sin(angle) * (1 + 0.16 * Math.cos(angle));
  return new Vector2(Math.max(0, width), 0.08 - 0.95 * Math.cos(angle));
});
const GREY = 0x4b5563;
const INDIGO = 0x818cf8;
const RIM_LIGHT = 16;
const FIRST_TWITCH_MS = 3500;
/** Throttles software rendering (no GPU): the maximum share of the time that rendering may take. */
const MAX_RENDER_SHARE = 1 / 5;
/**
 * Maximum pause between two renders: after the first one, which is very slow, the egg would stand still for seconds.
 */
const MAX_PAUSE_MS = 400;
/**
 * Delay of the first render with software rendering: it blocks the window, so the other animations of the sheet go
 * first.
 */
const FIRST_RENDER_DELAY_MS = 700;

/** Renders the egg into the box until it is closed. Throws without WebGL. */
export function openEggScene(box: HTMLElement) {
  const width = box.clientWidth || 400;
  const height = box.clientHeight || 200;
  const renderer = new WebGLRenderer({ antialias: true, alpha: true });
  const isSlow = isSoftwareRenderer(renderer);
  const pixelRatio = isSlow ? 1 : Math.min(devicePixelRatio || 1, 2);
  renderer.setPixelRatio(pixelRatio);
  renderer.setSize(width, height);
  box.append(renderer.domElement);

  const camera = new PerspectiveCamera(40, width / height, 0.1, 100);
  camera.position.set(0, 0.3, 4.2);
  camera.lookAt(0, 0.1, 0);

  const scene = new Scene();
  const sun = new DirectionalLight(0xffffff, 1.3);
  sun.position.set(2, 3, 2);
  const rimLight = new PointLight(INDIGO, RIM_LIGHT, 12);
  rimLight.position.set(-2, 1, 2);
  scene.add(new AmbientLight(0xffffff, 0.75), sun, rimLight);

  const { bumpMap, emissiveMap, showCracks } = makeShellTextures();
  const shell = new MeshStandardMaterial({
    color: GREY,
    roughness: 0.85,
    metalness: 0.15,
    bumpMap,
    bumpScale: reliefOf(0.045, pixelRatio),
    emissive: 0,
    emissiveIntensity: 0,
    emissiveMap,
  });
  const egg = new Mesh(new LatheGeometry(EGG_PROFILE, 48), shell);
  const eggGroup = new Group().add(egg);
  eggGroup.scale.setScalar(BASE_SCALE);
  eggGroup.rotation.y = Math.PI; // turns the cracked side of the texture to the camera

  const ringLight = new MeshBasicMaterial({
    color: INDIGO,
    transparent: true,
    opacity: 0,
    depthWrite: false,
    blending: AdditiveBlending,
  });
  const ring = new Mesh(new TorusGeometry(1.2, 0.025, 8, 64), ringLight);
  ring.rotation.x = Math.PI / 2;
  const { nest, texture: nestTexture } = makeNest(pixelRatio);
  scene.add(eggGroup, nest, ring);

  let renderedAt: number | undefined;
  let nextRenderAt = isSlow ? performance.now() + FIRST_RENDER_DELAY_MS : 0;
  function render(): void {
    renderedAt = performance.now();
    renderer.render(scene, camera);
  }
  let frame: number | undefined;
  function drawFrame(time: number): void {
    frame = requestAnimationFrame(drawFrame); // none come while the window is hidden
    const swing = Date.now() * 0.0016;
    const turn = eggGroup.rotation.y + 0.005;
    eggGroup.rotation.set(0.025 * Math.cos(0.8 * swing), turn, 0.035 * Math.sin(swing));
    ring.rotation.z += 0.012;
    if (isSlow && renderedAt !== undefined) {
      const took = performance.now() - renderedAt; // includes the rendering: this frame had to wait for it
      nextRenderAt = renderedAt + Math.min(took / MAX_RENDER_SHARE, took + MAX_PAUSE_MS);
      renderedAt = undefined;
    }
    if (time >= nextRenderAt) render();
  }
  let isOpen = true;
  // Compiles the shaders asynchronously: the first render would otherwise block the whole window.
  void renderer.compileAsync(scene, camera).then(() => isOpen && drawFrame(performance.now()));

  let nextTwitch = setTimeout(twitch, FIRST_TWITCH_MS);
  let twitching: Timeline | undefined;
  function twitch(): void {
    const there = { duration: 70, ease: 'inOutSine' };
    const swell = { duration: 90, ease: 'inOutQuad' };
    twitching = createTimeline({
      onComplete: () => {
        nextTwitch = setTimeout(twitch, 4000 + 4000 * Math.random());
      },
    })
      .add(egg.rotation, { z: [0, 0.14], ...there }, 0)
      .add(egg.rotation, { z: 0, ...there }, 70)
      .add(egg.rotation, { x: [0, -0.1], ...there }, 170)
      .add(egg.rotation, { x: 0, ...there }, 240)
      .add(egg.scale, { x: 0.92, y: 1.08, z: 0.92, ...swell }, 0)
      .add(egg.scale, { x: 1, y: 1, z: 1, ...swell }, 90);
  }

  const sizes = new ResizeObserver(() => {
    const [newWidth, newHeight] = [box.clientWidth || width, box.clientHeight || height];
    renderer.setSize(newWidth, newHeight);
    camera.aspect = newWidth / newHeight;
    camera.updateProjectionMatrix();
    if (frame !== undefined) render(); // resizing clears the canvas
  });
  sizes.observe(box);

  const stopGlow = () => utils.remove([shell, ringLight, ring.scale, rimLight, eggGroup.scale]);

  function showState(state: EggState): void {
    stopGlow();
    if (state === 'incubating') return burst();
    shell.color.set(GREY);
    shell.emissive.set(0);
    Object.assign(shell, { emissiveIntensity: 0, roughness: 0.85, metalness: 0.1 });
    ringLight.opacity = 0;
    eggGroup.scale.setScalar(BASE_SCALE);
    egg.scale.setScalar(1);
    egg.rotation.set(0, 0, 0);
    ring.scale.setScalar(1);
  }

  /** A flash in the colours of the theme, after which the egg keeps glowing. */
  function burst(): void {
    const primary = getResolvedColor('--color-primary', 0x6366f1);
    shell.color.set(getResolvedColor('--color-accent', 0x1e1b4b));
    for (const color of [shell.emissive, ringLight.color, rimLight.color]) color.set(primary);
    Object.assign(shell, { roughness: 0.35, metalness: 0.35 });

    const pulse = { emissiveIntensity: 1.3, duration: 1400, ease: 'inOutSine', loop: true, alternate: true };
    const flash = { duration: 500, ease: 'outCubic', onComplete: () => animate(shell, pulse) };
    animate(shell, { emissiveIntensity: [2.6, 0.6], ...flash });
    animate(rimLight, { intensity: [80, RIM_LIGHT], duration: 750, ease: 'outCubic' });

    const [swollen, rest] = [1.2 * BASE_SCALE, BASE_SCALE];
    createTimeline()
      .add(eggGroup.scale, { x: swollen, y: swollen, z: swollen, duration: 120, ease: 'outBack(2.5)' })
      .add(eggGroup.scale, { x: rest, y: rest, z: rest, duration: 220, ease: 'outCubic' });

    const wave = { duration: 650, ease: 'outCubic' };
    const settle = () => {
      ring.scale.setScalar(1);
      animate(ringLight, { opacity: 0.45, duration: 400, ease: 'outQuad' });
    };
    animate(ring.scale, { x: [0.4, 2.8], y: [0.4, 2.8], z: [0.4, 2.8], ...wave });
    animate(ringLight, { opacity: [1, 0], ...wave, onComplete: settle });
  }

  function close(): void {
    sizes.disconnect();
    clearTimeout(nextTwitch);
    isOpen = false;
    if (frame !== undefined) cancelAnimationFrame(frame);
    stopGlow();
    twitching?.cancel();
    scene.traverse((part) => {
      if (!(part instanceof Mesh)) return;
      part.geometry.dispose();
      (part.material as Material).dispose();
    });
    for (const texture of [bumpMap, emissiveMap, nestTexture]) texture.dispose();
    renderer.dispose();
    renderer.forceContextLoss(); // frees the WebGL context now: a page may only have a few
    renderer.domElement.remove();
  }

  return { showState, showCracks, close };
}

function isSoftwareRenderer(renderer: WebGLRenderer): boolean {
  const gl = renderer.getContext();
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  const name = names && String(gl.getParameter(names.UNMASKED_RENDERER_WEBGL));
  return /swiftshader|llvmpipe|softpipe|basic render/i.test(name ?? '');
}
