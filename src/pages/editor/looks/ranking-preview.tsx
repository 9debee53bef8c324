import { computed } from '@preact/signals';
import type { RankingMetric } from '../../../rules/overlay/overlay-payload.ts';
import { rankLookOf } from '../../../rules/overlay/ranking-looks.ts';
import { previewAddress } from '../frame/place.ts';
import { FrameBox } from '../ui/index.ts';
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
}

export function RankingPreview({ metric, width, height }: RankingPreviewProps) {
  return (
    <FrameBox
      title="プレビュー"
      src={previewAddress(`?view=ranking&metric=${metric}&preview=1&fit=1`)}
      width={width}
      height={height}
      news={[looks[metric].value, viewerNews.value]}
    />
  );
}
