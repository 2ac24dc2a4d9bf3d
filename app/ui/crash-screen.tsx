import { Component, type ErrorInfo, type ReactNode } from 'react';

import './crash-screen.css';

interface CrashProps {
  /**
   * What a part of the window shows, where it stands around no more than that. Something else there is drawn
   * whatever happened before.
   */
  readonly part?: string;
  readonly children: ReactNode;
}

interface CrashState {
  readonly part?: string | undefined;
  readonly error: Error | null;
  /** The first lines of where in the screen it happened. */
  readonly where: string;
}

const calm: CrashState = { error: null, where: '' };

/**
 * Stands around a window's screens, and around each part that can be changed for another: one that fails each
 * time must not keep the user from the rest. When a screen fails to draw, it says so and offers a way on.
 */
export class CrashScreen extends Component<CrashProps, CrashState> {
  override state = calm;

  static getDerivedStateFromProps({ part }: CrashProps, state: CrashState): CrashState | null {
    return part === state.part ? null : { ...calm, part };
  }

  static getDerivedStateFromError(error: unknown): Partial<CrashState> {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error('[vesk] 화면을 그리다 멈췄습니다', error);
    const lines = (componentStack ?? '').trim().split('\n');
    this.setState({ where: lines.slice(0, 4).join('\n') });
  }

  override render(): ReactNode {
    const { error, where } = this.state;
    if (!error) return this.props.children;
    const Title = this.props.part === undefined ? 'h1' : 'h2';
    const report = (
      <div className={this.props.part === undefined ? 'vk-fail' : 'vk-fail is-screen'} role="alert">
        <Title>화면을 그리다 멈췄어요</Title>
        <p>다시 시도해도 같으면 다시 불러와 주세요.</p>
        <pre>{[error.message, where].filter(Boolean).join('\n\n')}</pre>
        <div className="vk-actions">
          <button type="button" className="vk-button" onClick={() => this.setState(calm)}>
            다시 시도
          </button>
          <button type="button" className="vk-button is-primary" onClick={() => location.reload()}>
            다시 불러오기
          </button>
        </div>
      </div>
    );
    return this.props.part === undefined ? <main className="vk-crash">{report}</main> : report;
  }
}
