import { computed } from '@preact/signals';
import type { RankingMetric } from '../../../../rules/overlay/overlay-payload.ts';
import { rankLookOf } from '../../../../rules/overlay/ranking-looks.ts';
import { previewAddress } from '../../frame/place.ts';
import { FrameBox } from '../../ui/index.ts';
import { viewerNews } from './previews.ts';
import { rankings } from './rankings.ts';

const lookNews = (metric: RankingMetric) =>
  computed(() => {
    const record = rankings.value.value;
    return record && { type: 'plumivo-overlay-settings', settings: rankLookOf(record, metric) };
  });
const looks = { gift: lookNews('gift'), like: lookNews('like'), comment: lookNews('comment') };

interface RankingPreviewProps {
  metric: RankingMetric;
  /** In pixels of the stream. */
  width: number;
  height: number;
  /** Another page than the editor's says itself where the ranking is, and how it looks. */
  src?: string;
  look?: object | null;
}

export function RankingPreview(props: RankingPreviewProps) {
  const { metric, width, height, look = looks[metric].value } = props;
  const { src = previewAddress(`?view=ranking&metric=${metric}&preview=1&fit=1`) } = props;
  return <FrameBox title="プレビュー" src={src} width={width} height={height} news={[look, viewerNews.value]} />;
}
