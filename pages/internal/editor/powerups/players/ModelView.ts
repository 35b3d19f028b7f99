import { ModelViewerElement } from '@google/model-viewer';
import { $scene } from '@google/model-viewer/lib/model-viewer-base.js';
import { $loader } from '@google/model-viewer/lib/three-components/CachingGLTFLoader.js';
import { Renderer } from '@google/model-viewer/lib/three-components/Renderer.js';
import transcoder from 'three/examples/jsm/libs/basis/basis_transcoder.js?url';
import transcoderCode from 'three/examples/jsm/libs/basis/basis_transcoder.wasm?url';
import decoderCode from 'three/examples/jsm/libs/draco/gltf/draco_decoder.wasm?url';
import decoder from 'three/examples/jsm/libs/draco/gltf/draco_wasm_wrapper.js?url';
import { MeshoptDecoder } from 'three/examples/jsm/libs/meshopt_decoder.module.js';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { crossOriginOf } from '#common/media/picture-address.ts';
import { orbitOf, type ViewType } from './views.ts';

/** What unpacks compressed models would come from another host, which no window runs anything of. */
const decoders: Readonly<Record<string, string>> = {
  'decoders/basis_transcoder.js': transcoder,
  'decoders/basis_transcoder.wasm': transcoderCode,
  'decoders/draco_decoder.wasm': decoderCode,
  'decoders/draco_wasm_wrapper.js': decoder,
};
// The first element of a page reads it there.
Object.assign(globalThis, { ModelViewerElement: { dracoDecoderLocation: 'decoders/', ktx2TranscoderLocation: 'decoders/' } });
/** The hosts of the models themselves, which hear who looks at them anyway. */
const hosts = new Set<string>();
const hostOf = (address: string) => URL.parse(address, location.href)?.origin ?? '';
// A model may name pictures that lie elsewhere.
ModelViewerElement.mapURLs((address) => decoders[address] ?? (hosts.has(hostOf(address)) ? address : seenThroughService(address)));
// The library has this one, and uses it only after it has fetched it again.
Renderer.singleton.loader[$loader].setMeshoptDecoder(MeshoptDecoder);

export interface ModelSettings {
  readonly address: string;
  readonly viewType: ViewType;
  readonly wireframe: boolean;
  readonly interactionPrompt: boolean;
}

interface Mesh {
  readonly material?: Material | readonly Material[];
}
interface Scene {
  traverse(visit: (mesh: Mesh) => void): void;
  queueRender(): void;
}
interface Material {
  wireframe?: boolean;
}

/** One model as it is seen, and turned by the pointer. */
export class ModelView {
  readonly element = new ModelViewerElement();
  /** What the user is told; empty while all is well. */
  problem = '';
  private isTurned = false;
  private shown: Partial<ModelSettings> = {};
  /** The materials that are drawn as lines, and were not before. */
  private lined: Material[] = [];

  constructor(private readonly changed: () => void) {
    const { element } = this;
    Object.assign(element, { cameraControls: true, loading: 'eager', alt: '3D model', touchAction: 'none' });
    element.addEventListener('load', () => this.begin());
    element.addEventListener('error', () => this.fail());
    element.addEventListener('camera-change', (event) => {
      this.isTurned ||= (event as CustomEvent<{ source: string }>).detail.source === 'user-interaction';
    });
  }

  get isLoading(): boolean {
    return !this.element.loaded && !this.problem;
  }

  get animations(): readonly string[] {
    return this.element.loaded ? this.element.availableAnimations : [];
  }

  get isPlaying(): boolean {
    return this.animations.length > 0 && !this.element.paused;
  }

  show(settings: ModelSettings): void {
    const { element, shown } = this;
    this.shown = settings;
    if (settings.interactionPrompt !== shown.interactionPrompt) element.interactionPrompt = settings.interactionPrompt ? 'auto' : 'none';
    if (settings.address !== shown.address) {
      this.problem = '';
      this.lined = [];
      element.withCredentials = crossOriginOf(settings.address) !== null;
      hosts.add(hostOf(settings.address));
      element.src = settings.address;
    }
    if (settings.viewType !== shown.viewType) this.turnTo(settings.viewType);
    if (settings.wireframe !== shown.wireframe) this.drawLines(settings.wireframe);
  }

  toggleAnimation(): void {
    const { element, animations, isPlaying } = this;
    if (animations.length === 0) return;
    if (isPlaying) element.pause();
    else {
      element.animationName ??= animations[0];
      element.play();
    }
    this.changed();
  }

  resetCamera(): void {
    Object.assign(this.element, { cameraTarget: 'auto auto auto', fieldOfView: 'auto' });
    this.turnTo(this.shown.viewType ?? 'autorotate');
  }

  /** The camera's place, once the user has moved it. */
  get place(): string | undefined {
    return this.isTurned ? this.element.getCameraOrbit().toString() : undefined;
  }

  /** The picture of the model from that place, once it has loaded; nothing for one that cannot. */
  async picture(place: string | undefined): Promise<string | undefined> {
    const { element } = this;
    if (!element.loaded)
      await new Promise((resolve) => {
        for (const type of ['load', 'error']) element.addEventListener(type, resolve);
      });
    if (this.problem) return undefined;
    element.autoRotate = false;
    if (place) element.cameraOrbit = place;
    await element.updateComplete;
    element.jumpCameraToGoal();
    // The light and the shadow of the model come with further frames.
    for (let frame = 0; frame < 10; frame++) await new Promise(requestAnimationFrame);
    return element.toDataURL();
  }

  private begin(): void {
    this.element.pause();
    // The one before may have been turned.
    this.turnTo(this.shown.viewType ?? 'autorotate');
    this.drawLines(this.shown.wireframe === true);
    this.changed();
  }

  private fail(): void {
    const { address = '' } = this.shown;
    this.problem = /\.gltf/i.test(address)
      ? 'Failed to load GLTF model. GLTF files require external resources (.bin, textures) at the same path. Use GLB format for single-file models.'
      : 'Failed to load model. Ensure it is a valid GLB/GLTF file.';
    this.changed();
  }

  private turnTo(viewType: ViewType): void {
    const { element } = this;
    this.isTurned = false;
    element.autoRotate = viewType === 'autorotate';
    element.resetTurntableRotation();
    // The same text again would not move a camera that the user has turned.
    element.cameraOrbit = '';
    element.cameraOrbit = orbitOf(viewType);
  }

  /** The library has no word for it, so it is said to the meshes themselves. */
  private drawLines(isOn: boolean): void {
    const scene = this.element[$scene] as unknown as Scene;
    if (isOn)
      scene.traverse(({ material = [] }: Mesh) => {
        for (const each of [material].flat()) if (each.wireframe === false) this.lined.push(Object.assign(each, { wireframe: true }));
      });
    else for (const each of this.lined.splice(0)) each.wireframe = false;
    scene.queueRender();
  }
}
