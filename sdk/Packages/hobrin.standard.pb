
Æ
%hobrin/standard/v1/locomotion2d.protohobrin.standard.v1"a
Locomotion2DCommand$
desired_move_x (RdesiredMoveX$
desired_move_y (RdesiredMoveYBªHobrin.Protocol.Standard.V1bproto3
Ñ
!hobrin/standard/v1/motion2d.protohobrin.standard.v1"p
Motion2DObservation

velocity_x (R	velocityX

velocity_y (R	velocityY
	is_moving (RisMovingBªHobrin.Protocol.Standard.V1bproto3
Î
$hobrin/standard/v1/transform2d.protohobrin.standard.v1"j
Transform2DObservation
x (Rx
y (Ry
facing_x (RfacingX
facing_y (RfacingYBªHobrin.Protocol.Standard.V1bproto3