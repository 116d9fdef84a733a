/*
 * Gathers what changes on a screen (tree, components, camera, size, context) and hands it to the
 * layers as one frame. Mounting fills the visions, creates the layouts and starts listening; from
 * then on each change is noted in a set or a flag and a refresh is requested. The refresh takes
 * the tree's diff, tests which components are in view, builds the frame, clears the notes and
 * updates each layout. Without a bound element, requests for a frame are ignored, but the flags
 * for camera, size and context stay set until the next refresh.
 */
import { createElement } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { Point } from '../../../primitives';
import type { AbstractRenderEngine, RenderFrame, RenderLayout } from '../render-engine';
import { ComponentUpdaterBehavior, isComponentLeaf, type ComponentImplement } from '../tree/component';
import type { ProtoTreeDiff } from '../tree/proto-tree';
import type { ComponentUpdate } from '../tree/scene';
import { isHitComponent } from './hit-test';
import { RefreshFrameNode } from './refresh-frame-node';
import type { ScreenImplement } from './screen';
import { ScreenRenderer, wrap } from './screen-renderer';
import { initVisions, visionOf, VisionsHub, type Viewer } from './visions';

/** Exists while a page element is bound. */
interface Mounted {
  renderer: ScreenRenderer;
  takeDiff: () => ProtoTreeDiff;
  unmount: () => void;
}

/** Brings a screen's layers up to date, once in a frame. */
export class ScreenUpdater {
  readonly visions = new VisionsHub();
  private readonly engineSet: ReadonlySet<object>;
  private readonly refreshFrame = new RefreshFrameNode((isTransition) => this.refresh(isTransition));
  private readonly updated = new Set<ComponentImplement>();
  private readonly moved = new Set<ComponentImplement>();
  /**
   * Components whose visibility is to be tested again at the next refresh, whatever kind of update
   * they reported.
   */
  private readonly toTest = new Set<ComponentImplement>();
  /** Those that an engine would show if they were in view: few among thousands of shapes. */
  private readonly showable = new Set<ComponentImplement>();
  /** Whether other components are in view than in the frame before. */
  private isViewChanged = false;
  private mounted: Mounted | undefined;
  /**
   * A frame carries camera, size or context only if its flag is set; otherwise that field is
   * undefined.
   */
  private isCameraUpdated = false;
  private isSizeUpdated = false;
  private isContextUpdated = false;

  constructor(
    private readonly screen: ScreenImplement,
    readonly engines: readonly AbstractRenderEngine[],
  ) {
    this.engineSet = new Set(engines);
  }

  /**
   * The visions are filled before the layouts are created, since these receive the hub. An element
   * that is still bound must be unmounted first, or its host and listener would be left behind.
   */
  mount(element: HTMLElement): void {
    const { screen } = this;
    const { tree } = screen.scene;
    // The hub and the showable set outlive a mount, so entries from the one before must go.
    this.visions.clean();
    this.showable.clear();
    initVisions(this.visions, screen.scene, this.viewer);
    tree.forEachLeaf((leaf) => {
      if (isComponentLeaf(leaf) && leaf.value.isVisible(this.engineSet)) this.showable.add(leaf.value);
    });
    const renderer = new ScreenRenderer(this.createLayouts(), screen.rootState, screen);
    const diff = tree.watch(() => this.fire());
    const removeElement = this.render(renderer, element);
    screen.scene.addComponentUpdateListener(this.onComponentUpdate);
    const unmount = () => {
      diff.stop();
      screen.scene.removeComponentUpdateListener(this.onComponentUpdate);
      this.refreshFrame.release();
      for (const layout of renderer.renderLayouts) layout.dispose();
      removeElement();
    };
    // Requests for a frame are dropped until this is set, so it comes before the call that asks
    // for the first frame.
    this.mounted = { renderer, takeDiff: diff.take, unmount };
    this.fire();
  }

  unmount(): void {
    this.mounted?.unmount();
    this.mounted = undefined;
  }

  /** Builds all layers anew: the way back for what has failed to be drawn. */
  refreshScreenRender(): void {
    const { divElement } = this.screen;
    if (!divElement) return;
    this.unmount();
    this.mount(divElement);
  }

  /** Point and margin are in scene units. */
  isHitComponent(component: ComponentImplement, { x, y }: Point, hitMargin: number): boolean {
    return isHitComponent(this.screen, component, x, y, hitMargin);
  }

  /**
   * Built anew at each read, so it holds the current camera; a test pass reads it once and uses it
   * for all its components.
   */
  private get viewer(): Viewer {
    return { camera: this.screen.shownCamera, size: this.screen, engines: this.engineSet };
  }

  get renderer(): ScreenRenderer | undefined {
    return this.mounted?.renderer;
  }

  updateCamera(isTransition: boolean): void {
    this.isCameraUpdated = true;
    this.fire(isTransition);
  }
  updateSize(): void {
    this.isSizeUpdated = true;
    this.fire();
  }
  updateContext(): void {
    this.isContextUpdated = true;
    this.fire();
  }

  /** To be called when the tree or a component has changed. */
  fire(isTransition = this.screen.isTransition): void {
    // The default is evaluated at each call, so a request without an argument takes the screen's
    // transition state of that moment.
    if (this.mounted) this.refreshFrame.fire(isTransition);
  }

  /** For what can't wait for the next frame. */
  flush(): void {
    this.refreshFrame.flush();
  }

  private createLayouts() {
    const { screen, visions } = this;
    return this.engines.map((engine) =>
      engine.createRenderLayout({
        screen,
        visions,
        initCamera: screen.shownCamera,
        initSize: { width: screen.width, height: screen.height },
        tree: screen.scene.tree,
        onRenderDuration: screen.onRenderDuration,
        // This may lead to a frame with empty sets and an empty diff, which still reaches each
        // layout and lets it go on with its work.
        requestFrame: () => this.fire(),
      }),
    );
  }

  /** An element of its own: the page may bind its element again before this one is gone. */
  private render(renderer: ScreenRenderer, element: HTMLElement): () => void {
    const host = document.createElement('div');
    host.style.cssText = 'width: 100%; height: 100%';
    element.append(host);
    const root = createRoot(host);
    root.render(wrap(createElement(renderer.getRender()), this.screen.wrappedComponents));
    return () => {
      // The host leaves the page at once, while React's own cleanup follows in a microtask.
      host.remove();
      // The page may be rendering right now, and one rendering can't end another.
      queueMicrotask(() => root.unmount());
    };
  }

  /**
   * An appearance update ends up in the frame's moveSet, a properties update in its updateSet. A
   * component that reports both before the next frame is in both sets.
   */
  private readonly onComponentUpdate = ({ node, behavior }: ComponentUpdate) => {
    this.toTest.add(node);
    if (behavior === ComponentUpdaterBehavior.AppearUpdated) this.moved.add(node);
    if (behavior === ComponentUpdaterBehavior.PropertiesUpdated) this.updated.add(node);
    this.fire();
  };

  /**
   * The order matters: the tests need the diff and decide isViewChanged, so they run before the
   * frame is put together. The sets are copied into the frame because the originals are cleared
   * before the layouts read them.
   */
  private refresh(isTransition: boolean): void {
    if (!this.mounted) return;
    const { screen } = this;
    const diff = this.mounted.takeDiff();
    this.testComponents(diff);
    const frame = {
      screenSize: this.isSizeUpdated ? { width: screen.width, height: screen.height } : undefined,
      context: this.isContextUpdated ? screen.context : undefined,
      camera: this.isCameraUpdated ? screen.shownCamera : undefined,
      diff,
      updateSet: new Set(this.updated),
      moveSet: new Set(this.moved),
      isViewChanged: this.isViewChanged,
      isTransition,
    };
    // Cleared before the layouts run, so that a change noted during their update is kept for the
    // next frame.
    this.cleanSet();
    // Page elements and canvases must move in the same frame.
    flushSync(() => {
      for (const layout of this.mounted!.renderer.renderLayouts) this.updateLayout(layout, frame);
    });
  }

  /** A frame's changes are told once: one layer's failure must not keep them from the others. */
  private updateLayout(layout: RenderLayout, frame: RenderFrame): void {
    try {
      layout.update(frame);
    } catch (error) {
      this.screen.catchRenderError(error);
    }
  }

  /**
   * Removed leaves go first, then added ones are tested. An updated component without a parent is
   * skipped, or one just removed could be put back. A new camera or size can affect what is in
   * view without any component changing, so then all showable components are tested, but not the
   * whole tree.
   */
  private testComponents(diff: ProtoTreeDiff): void {
    const { viewer } = this;
    for (const leaf of diff.removed) {
      this.visions.unbindVision(leaf.id);
      this.showable.delete(leaf.value as ComponentImplement);
    }
    for (const leaf of diff.added) if (isComponentLeaf(leaf)) this.testShowable(leaf.value, viewer);
    for (const component of this.toTest) if (component.treeNode.parent) this.testShowable(component, viewer);
    if (this.isCameraUpdated || this.isSizeUpdated)
      for (const component of this.showable) this.testVisible(component, viewer);
  }

  /**
   * A component that no engine shows, and that wasn't showable before, needs nothing more. One
   * that has just stopped being showable still goes through the vision test, so that its old
   * binding is looked at again.
   */
  private testShowable(component: ComponentImplement, viewer: Viewer): void {
    if (component.isVisible(this.engineSet)) this.showable.add(component);
    else if (!this.showable.delete(component)) return;
    this.testVisible(component, viewer);
  }

  /**
   * A component that stays in view is bound again, since its vision may differ, but this doesn't
   * count as a change of view. Only crossing the edge does: out before and in now, or in before
   * and out now.
   */
  private testVisible(component: ComponentImplement, viewer: Viewer): void {
    const wasVisible = this.visions.includes(component.id);
    const vision = visionOf(component, viewer);
    if (vision) this.visions.bindVision(component.treeNode, vision);
    else if (wasVisible) this.visions.unbindVision(component.id);
    if (wasVisible !== Boolean(vision)) this.isViewChanged = true;
  }

  private cleanSet(): void {
    this.updated.clear();
    this.moved.clear();
    this.toTest.clear();
    this.isViewChanged = this.isCameraUpdated = this.isSizeUpdated = this.isContextUpdated = false;
  }
}
