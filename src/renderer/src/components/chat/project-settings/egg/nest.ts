/*
 * Builds a random nest as a three.js group and paints the wickerwork texture that covers it.
 * makeNest draws the canvas first, then gathers a deformed torus, twigs and straws as bare
 * geometries and hands them to addTogether, which merges them into one mesh per material. The
 * parts are modelled lying in the XY plane with z as their height, and the finished group is
 * tilted at the end.
 */
import {
  type BufferGeometry,
  CanvasTexture,
  CatmullRomCurve3,
  Group,
  Mesh,
  MeshStandardMaterial,
  SRGBColorSpace,
  TorusGeometry,
  TubeGeometry,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';

import { reliefOf } from './relief';
import { makeCanvas, TEXTURE_SIZE } from './shell-textures';

const { PI, random, sin, cos } = Math;
const RADIUS = 0.74;
const HEIGHT = -0.74;
const AROUND = 64;
const AROUND_TUBE = 12;
const TWIGS = 35;
const STRAWS = 45;

const BRANCHES = ['#472b10', '#5e3b1c', '#784e27', '#8a6037', '#9e7247', '#454e20', '#576433'];
const STRAW = ['#d39f4e', '#e7c07e', '#b88d46', '#9ea47b'];
/** Layers of the texture, from the bottom up. `bend` is the maximum deviation of a stroke from the straight line. */
const STROKES = [
  { count: 70, width: 4, colors: ['#1d0f04'], length: 80, more: 100, bend: 40 },
  { count: 550, width: 2, colors: BRANCHES, length: 40, more: 85, bend: 25 },
  { count: 180, width: 1.2, colors: STRAW, length: 20, more: 45, bend: 15 },
  { count: 120, width: 1.5, colors: ['#100802'], length: 15, more: 35, bend: 0 },
];

/** Random number between `-width / 2` and `width / 2`. */
const spread = (width: number) => width * (random() - 0.5);
const anyAngle = () => 2 * PI * random();

/** 3D model of a nest of twigs and straw. Random, so that no two are alike. */
export function makeNest(pixelRatio: number) {
  const map = new CanvasTexture(drawWickerwork());
  map.colorSpace = SRGBColorSpace;
  // One picture serves as colour and as bump map, so light strokes stand out and dark ones sink
  // in.
  const wicker = new MeshStandardMaterial({
    map,
    bumpMap: map,
    bumpScale: reliefOf(0.08, pixelRatio),
    roughness: 0.99,
  });
  wicker.color.setScalar(3.4); // brightens the texture, which is painted in dark colours
  const dry = new MeshStandardMaterial({ color: 0xd8a85c, roughness: 0.99 });
  const green = new MeshStandardMaterial({ color: 0x98a173, roughness: 0.99 });

  const straws: Record<'dry' | 'green', BufferGeometry[]> = { dry: [], green: [] };
  // A draw above 0.45 gives a dry straw, so about 55 percent are dry on average; by chance one of
  // the lists can stay empty.
  for (let index = 0; index < STRAWS; index++) straws[random() > 0.45 ? 'dry' : 'green'].push(makeStraw());

  const nest = new Group();
  // Merges the geometries, for performance: eighty separate meshes would cost more than the rest of the scene.
  addTogether(nest, [makeRing(), ...Array.from({ length: TWIGS }, makeTwig)], wicker);
  addTogether(nest, straws.dry, dry);
  addTogether(nest, straws.green, green);
  nest.position.y = HEIGHT;
  // A quarter turn about x makes the modelling height z point up along y; without it the ring
  // would stand on its edge.
  nest.rotation.x = -PI / 2;
  return { nest, texture: map };
}

function addTogether(nest: Group, parts: BufferGeometry[], material: MeshStandardMaterial): void {
  if (parts.length === 0) return;
  nest.add(new Mesh(mergeGeometries(parts), material));
  // The merged geometry holds copies of the vertex data, so the parts can be released here.
  for (const part of parts) part.dispose();
}

function makeRing(): BufferGeometry {
  const ring = new TorusGeometry(RADIUS, 0.22, AROUND_TUBE, AROUND);
  const { position } = ring.attributes;
  for (let index = 0; position && index < position.count; index++) {
    // The first and last vertices of the torus coincide: they get the same offset, else there would be a gap.
    const [row, column] = [Math.floor(index / (AROUND + 1)), index % (AROUND + 1)];
    // The grid has 13 rows of 65 vertices. Index 844 is row 12, column 64, so its twin is index 0;
    // a vertex off the seams is its own twin.
    const twin = (row % AROUND_TUBE) * (AROUND + 1) + (column % AROUND);
    if (twin < index) {
      // The twin has the lower index, so it has been displaced already and its final position can
      // be copied.
      position.setXYZ(index, position.getX(twin), position.getY(twin), position.getZ(twin));
      continue;
    }
    const [x, y, z] = [position.getX(index), position.getY(index), position.getZ(index)];
    // The angle is multiplied by whole numbers below, so the waves join smoothly where atan2 jumps
    // from PI to -PI.
    const angle = Math.atan2(y, x);
    const offset =
      0.05 * sin(5 * angle) +
      0.03 * cos(8 * angle) +
      0.018 * sin(15 * angle) +
      0.012 * cos(12 * z) +
      spread(0.015);
    const distance = Math.hypot(x, y);
    // Moves the vertex outwards by the offset: at distance 0.74 an offset of 0.037 gives the
    // factor 1.05. The check avoids a division by zero on the axis.
    const stretch = distance > 0.001 ? 1 + offset / distance : 1;
    position.setXYZ(index, x * stretch, y * stretch, z + spread(0.02) + 0.018 * sin(12 * angle));
  }
  ring.computeVertexNormals();
  return ring;
}

/** A tube that follows the ring for a part of its circumference. */
function makeTwig(): BufferGeometry {
  const start = anyAngle();
  const span = 0.5 + 1.5 * random();
  const baseRadius = 0.72 + spread(0.16);
  const baseHeight = spread(0.12);
  const points = [0, 0.2, 0.4, 0.6, 0.8, 1].map((t) => {
    const angle = start + span * t;
    // sin(PI * t) is 0 at both ends and 1 in the middle, so a twig bulges outwards halfway; the
    // cosine in the height raises its start and lowers its end.
    const radius = baseRadius + sin(PI * t) * 0.08 * random() + spread(0.015);
    const height = baseHeight + cos(PI * t) * 0.06 * random() + spread(0.015);
    return new Vector3(radius * cos(angle), radius * sin(angle), height);
  });
  return new TubeGeometry(new CatmullRomCurve3(points), 8, 0.011 + 0.01 * random(), 4);
}

/** A short tube that sticks out of the ring. */
function makeStraw(): BufferGeometry {
  const angle = anyAngle();
  const radius = 0.7 + spread(0.12);
  const start = new Vector3(radius * cos(angle), radius * sin(angle), spread(0.1));
  // Deviates from the outward direction by at most 0.8 radians, so a straw points away from the
  // centre.
  const direction = angle + spread(1.6);
  const length = 0.16 + 0.28 * random();
  const reach = new Vector3(cos(direction), sin(direction), 0).multiplyScalar(0.85 * length);
  const end = start.clone().add(reach);
  end.z += 0.24 * random() - 0.04;
  const middle = start.clone().lerp(end, 0.5);
  middle.add(new Vector3(spread(0.035), spread(0.035), spread(0.035)));
  return new TubeGeometry(new CatmullRomCurve3([start, middle, end]), 4, 0.005 + 0.005 * random(), 3);
}

function drawWickerwork(): HTMLCanvasElement {
  const canvas = makeCanvas();
  const ctx = canvas.getContext('2d');
  if (!ctx) return canvas;
  ctx.fillStyle = '#2a1705';
  ctx.fillRect(0, 0, TEXTURE_SIZE, TEXTURE_SIZE);
  for (const { count, width, colors, length, more, bend } of STROKES) {
    ctx.lineWidth = width;
    for (let index = 0; index < count; index++) {
      const [x, y, angle] = [TEXTURE_SIZE * random(), TEXTURE_SIZE * random(), anyAngle()];
      // The bottom layer gets strokes of 80 to 180 pixels; what runs past the edge of the canvas
      // is cut off.
      const reach = length + more * random();
      const [dx, dy] = [reach * cos(angle), reach * sin(angle)];
      ctx.strokeStyle = colors[Math.floor(random() * colors.length)] ?? '';
      ctx.beginPath();
      ctx.moveTo(x, y);
      ctx.quadraticCurveTo(x + dx / 2 + spread(bend), y + dy / 2 + spread(bend), x + dx, y + dy);
      ctx.stroke();
    }
  }
  return canvas;
}
